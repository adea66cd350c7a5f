import { api, type JobBoardResume } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { resumeApplyBlockReason } from '@shared/lib/resumeGate'
import { useLoad } from './useLoad'

const HH_RESUMES_URL = `https://${HH_SITE}/applicant/resumes`

interface ResumeChoice {
  items: JobBoardResume[]
  /** Why there is nothing to choose from. */
  problem: {
    text: string
    /** "empty", "blocked", "load_failed", or another code of the server. */
    reason: string
    /** Where the user manages resumes on HH. */
    url: string
  } | null
  /** Why no application can go out because of the resumes. */
  blockReason: string | null
}

/** The resumes of the active HH account. A failed request is an answer too: it comes as a `problem`. */
export function useResumeList(onLoaded: (blockReason: string | null) => void) {
  return useLoad(readResumes, () => '', {
    perHhAccount: true,
    onAnswer: ({ blockReason }) => onLoaded(blockReason),
  })
}

async function readResumes(): Promise<ResumeChoice> {
  const answer = await api.getResumes().catch(() => null)
  const blockReason = resumeApplyBlockReason(answer)
  const items = (answer?.ok && answer.items) || []
  if (items.length) return { items, problem: null, blockReason }
  const site = { p0: HH_SITE.toUpperCase() }
  const text = answer
    ? answer.error || t('На {p0} не найдено резюме.', site)
    : t('Не удалось загрузить резюме с {p0}. Попробуй обновить.', site)
  const reason = answer?.reason || 'load_failed'
  return { items, problem: { text, reason, url: answer?.hh_resumes_url || HH_RESUMES_URL }, blockReason }
}
