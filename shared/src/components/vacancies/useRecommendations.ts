import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  api,
  ApiError,
  type Recommendations,
  type ResumeContext,
  type VacancyId,
  wasAnswered,
} from '@shared/api'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { resumeId } from '@shared/lib/resumeSelection'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { readVacancies } from './readVacancies'

/** Recommendations with a lower score are weak: they show when the user asks for them. */
const FOR_ME_THRESHOLD = 50
const ASKED_FOR = 20

/** The server has another resume or HH account than this page knew. */
const isOutdated = (failure: unknown) => failure instanceof ApiError && failure.status === 409

interface ResumeSwitch {
  url: string
  /** Rejects when the server keeps the former resume. */
  done: Promise<void>
  /** Whether the page that shows it is still open. */
  isShown: () => boolean
}
/** Goes on when its user leaves the page, which shows it again when they come back meanwhile. */
let switchUnderWay: ResumeSwitch | null = null
onServerStateEvent((event) => {
  if (event === 'session-reset' || event === 'hh-session-switched') switchUnderWay = null
})

/** The vacancies that the AI chose for the user's resume, and which resume that is. */
export function useRecommendations() {
  const loads = useLatest()
  const choices = useLatest()

  const view = useKeptView('recommendations', {
    answer: shallowRef<Recommendations>({}),
    /** Also those whose answer is awaited: when the server refuses, the vacancy is back in its place. */
    hidden: shallowRef(shallowReactive(new Set<VacancyId>())),
    showWeak: ref(false),
    /** Null until it is known, and when the server's has changed. */
    context: shallowRef<ResumeContext | null>(null),
    /** The resume that is shown as chosen. */
    resumeUrl: ref<string | null>(null),
    /** The server's code for why it has no resume of the HH account. */
    noResumeReason: ref<string | null>(null),
  })
  const { answer, showWeak, context, resumeUrl, noResumeReason } = view
  const hidden = view.hidden.value
  const loading = ref(false)
  const failure = shallowRef<{ reason: unknown; fallback: () => string } | null>(null)
  /** Whether the AI was last asked by the page itself, after a failure. */
  let isRepeated = false
  /** The chosen resume that the server holds. */
  let savedUrl: string | null = null
  const switching = ref(false)

  const items = computed(() => (answer.value.items ?? []).filter(({ id }) => !hidden.has(id)))
  const isWeak = ({ recommendation_score: score }: { recommendation_score: number }) =>
    !(score >= FOR_ME_THRESHOLD)
  const weak = computed(() => items.value.filter(isWeak))

  async function readContext(): Promise<void> {
    const isCurrent = choices.capture()
    try {
      const read = await api.getResumeContext()
      if (!isCurrent()) return
      context.value = read
      savedUrl = read.selected_resume_url ?? null
      if (savedUrl) resumeUrl.value = savedUrl
    } catch {
      // It stays unknown, and the caller tells the user.
    }
  }

  async function load(repeats = false): Promise<void> {
    const isCurrent = loads.begin()
    loading.value = true
    failure.value = null
    if (!repeats) isRepeated = false
    try {
      if (!context.value) await readContext()
      if (!isCurrent()) return
      if (!context.value) throw new Error()
      isRepeated = repeats
      const next = await api.getForMeVacancies(ASKED_FOR)
      if (!isCurrent()) return
      const isList = next.items !== undefined || next.resume_required || (next.status ?? 'ok') !== 'ok'
      if (!isList) throw new Error()
      const { built_for_session_id: account } = next
      if (account !== undefined && account !== (context.value.hh_session_id ?? null)) {
        context.value = null
        await readContext()
        if (!isCurrent()) return
      }
      if (next.resume_required && !next.items?.length) {
        const resumes = await api.getResumes().catch(() => null)
        if (!isCurrent()) return
        noResumeReason.value = resumes?.reason ?? null
      }
      answer.value = { ...next, items: readVacancies(next.items) }
    } catch (reason) {
      if (!isCurrent()) return
      if (isOutdated(reason)) context.value = null
      failure.value = { reason, fallback: () => t('Не удалось загрузить рекомендации') }
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  useReconnect(
    (isBack) => {
      if (!failure.value || items.value.length > 0) return
      const { reason } = failure.value
      // The AI would do its work again, with the same result.
      if (isBack || (!wasAnswered(reason) && !isRepeated)) void load(true)
    },
    { onlyService: true },
  )

  /** For the page that opens. "Back" has brought the list with it, so nobody waits for the AI again. */
  async function start(): Promise<void> {
    if (switchUnderWay) return follow(switchUnderWay)
    if (items.value.length === 0) return load()
    const before = context.value
    await readContext()
    if (context.value?.hh_session_id !== before?.hh_session_id) startOver()
  }

  /** Asks the server to use this resume, for applications too. If the answer is lost, the server tells what it uses. */
  async function holdResume(url: string): Promise<void> {
    const expected_hh_session_id = context.value?.hh_session_id ?? null
    const isNew = resumeId(savedUrl ?? '') !== resumeId(url)
    try {
      await api.refreshResumeFromHH({ resume_url: url, expected_hh_session_id })
    } catch (reason) {
      const held = isNew && isAnswerLost(reason) ? await api.getResumeContext().catch(() => null) : null
      if (resumeId(held?.selected_resume_url ?? '') !== resumeId(url)) throw reason
    }
  }

  async function chooseResume(url: string): Promise<void> {
    if (switching.value || !context.value) return
    const own: ResumeSwitch = { url, done: holdResume(url), isShown: () => true }
    switchUnderWay = own
    const end = () => {
      if (switchUnderWay !== own) return false
      switchUnderWay = null
      return true
    }
    own.done.then(end, () => {
      // Applications would go out with the former resume, and nobody would know.
      if (end() && !own.isShown())
        useToast().error(
          t('Не удалось сменить резюме для подбора и откликов. Выбери его ещё раз в «Вакансиях».'),
        )
    })
    await follow(own)
  }

  async function follow(change: ResumeSwitch): Promise<void> {
    const { url, done } = change
    const isCurrent = choices.begin()
    change.isShown = isCurrent
    const before = savedUrl
    resumeUrl.value = url
    switching.value = true
    failure.value = null
    try {
      await done
      if (!isCurrent()) return
      savedUrl = url
      await load()
    } catch (reason) {
      if (!isCurrent()) return
      if (isOutdated(reason)) context.value = null
      resumeUrl.value = before
      // Whoever has come back during the switch sees no list yet.
      if (items.value.length === 0) await load()
      if (!isCurrent()) return
      failure.value ??= { reason, fallback: () => t('Не удалось пересобрать подбор под это резюме') }
    } finally {
      if (isCurrent()) switching.value = false
    }
  }

  /** Returns false when the server has refused, and the vacancy is back in the list. */
  async function hide(id: VacancyId): Promise<boolean> {
    if (hidden.has(id)) return true
    hidden.add(id)
    const dismiss = () => api.dismissVacancy(id)
    try {
      await dismiss().catch((reason: unknown) => {
        // Hiding it twice does no harm.
        if (isAnswerLost(reason)) return dismiss()
        throw reason
      })
      useToast().info(t('Вакансия скрыта — не покажем её в «Для меня»'))
      return true
    } catch {
      hidden.delete(id)
      useToast().error(t('Не удалось скрыть вакансию. Попробуй ещё раз'))
      return false
    }
  }

  function startOver(): void {
    loads.cancel()
    choices.cancel()
    answer.value = { status: answer.value.status, resume_required: answer.value.resume_required }
    context.value = null
    resumeUrl.value = savedUrl = null
    switching.value = false
    void load()
  }
  useHhSwitch(() => {
    startOver()
    useToast().info(t('Теперь активен другой аккаунт HH: подбираем вакансии под его резюме.'))
  })

  return reactive({
    items,
    visible: computed(() => (showWeak.value ? items.value : items.value.filter((item) => !isWeak(item)))),
    weak,
    showWeak,
    loading,
    error: computed(() => (failure.value ? failureText(failure.value.reason, failure.value.fallback()) : '')),
    resumeRequired: computed(() => Boolean(answer.value.resume_required) && items.value.length === 0),
    noResumeReason,
    /** "degraded", "budget_exhausted" or "ok". */
    status: computed(() => answer.value.status ?? 'ok'),
    /** The name of the uploaded resume that the list was built for; null for one on HH. */
    file: computed(() => {
      const source = answer.value.resume_source === undefined ? context.value : answer.value
      return source?.resume_source === 'uploaded' ? source.resume_filename || t('Резюме') : null
    }),
    isContextKnown: computed(() => context.value !== null),
    resumeUrl,
    switching,
    /** The list was built for another resume than the chosen one. */
    isForOther: computed(() => {
      const { built_for_url: url } = answer.value
      return Boolean(url && resumeUrl.value) && resumeId(url ?? '') !== resumeId(resumeUrl.value ?? '')
    }),
    start,
    load: () => load(),
    /** Only marks a resume as the chosen one. During a switch it does nothing. */
    markResume(url: string | null) {
      if (!switching.value) resumeUrl.value = url
    },
    chooseResume,
    revealWeak: () => (showWeak.value = true),
    hide,
  })
}
