import { reactive } from 'vue'
import { onScopeDispose } from 'vue'
import { api, type JobBoardResume } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { resumeApplyBlockReason } from '@shared/lib/resumeGate'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { useLatest } from './useLatest'

const HH_RESUMES_URL = `https://${HH_SITE}/applicant/resumes`

export interface ResumeListProblem {
  text: string
  /** "empty", "blocked", "load_failed", or another code of the server. */
  reason: string
  /** Where the user manages resumes on HH. */
  url: string
}

/** The resumes of the active HH account. `onLoaded` learns after each load why applying is impossible, if it is. */
export function useResumeList(onLoaded: (blockReason: string | null) => void) {
  const state = reactive({
    items: [] as JobBoardResume[],
    loading: true,
    /** Stays until the next answer, so that a retry has its place. */
    problem: null as ResumeListProblem | null,
  })
  const latest = useLatest()

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    state.loading = true
    const answer = await api.getResumes().catch(() => null)
    if (!isCurrent()) return
    state.items = (answer?.ok && answer.items) || []
    state.problem = state.items.length
      ? null
      : {
          text: answer ? answer.error || emptyText() : failedText(),
          reason: answer?.reason || 'load_failed',
          url: answer?.hh_resumes_url || HH_RESUMES_URL,
        }
    state.loading = false
    onLoaded(resumeApplyBlockReason(answer))
  }

  // The list of one account must not be offered for another.
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') void load()
    }),
  )
  return { state, load }
}

const site = () => ({ p0: HH_SITE.toUpperCase() })
const emptyText = () => t('На {p0} не найдено резюме.', site())
const failedText = () => t('Не удалось загрузить резюме с {p0}. Попробуй обновить.', site())
