import { api, type JobBoardResume, type ResumeList } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { resumeApplyBlockReason } from '@shared/lib/resumeGate'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { useLoad } from './useLoad'
import { useReconnect } from './useReconnect'

const HH_RESUMES_URL = `https://${HH_SITE}/applicant/resumes`

const site = { p0: HH_SITE.toUpperCase() }
const PROBLEMS: Words = {
  no_session: () => t('Аккаунт {p0} не подключён', site),
  session_expired: () => t('Вход на {p0} истёк.', site),
  empty: () => t('На {p0} не найдено резюме.', site),
  blocked: () =>
    t('Резюме заблокировано на {p0} — подтверди в нём опыт работы, иначе отклики не уйдут', site),
}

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

interface ResumeListOptions {
  /** The id of another HH account than the active one. */
  hhAccount?: number | null
  read?: () => Promise<ResumeList>
  /** As for `useLoad`. */
  onDemand?: boolean
  onLoaded?: (blockReason: string | null) => void
}

/** The resumes of an HH account. A failed request is an answer too: it comes as a `problem`. */
export function useResumeList({
  hhAccount = null,
  read = () => api.getResumes(hhAccount),
  onDemand,
  onLoaded,
}: ResumeListOptions = {}) {
  const list = useLoad(
    async () => choiceOf(await read().catch(() => null)),
    () => '',
    {
      perHhAccount: hhAccount === null,
      onDemand,
      onAnswer: ({ blockReason }) => onLoaded?.(blockReason),
    },
  )
  useReconnect(() => {
    if (list.data?.problem?.reason === 'load_failed') void list.refresh()
  })
  return list
}

export type ResumeListLoad = ReturnType<typeof useResumeList>

function choiceOf(answer: ResumeList | null): ResumeChoice {
  const blockReason = resumeApplyBlockReason(answer)
  const items = (answer?.ok && answer.items) || []
  if (items.length) return { items, problem: null, blockReason }
  const reason = answer?.reason || 'load_failed'
  const text = answer
    ? (wordsOf(PROBLEMS, reason) ?? (answer.error || t('На {p0} не найдено резюме.', site)))
    : t('Не удалось загрузить резюме с {p0}. Попробуй обновить.', site)
  return { items, problem: { text, reason, url: answer?.hh_resumes_url || HH_RESUMES_URL }, blockReason }
}
