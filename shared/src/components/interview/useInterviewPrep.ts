/*
 * Loads the questions for one application on mount, keeps the typed answers with them, and sends
 * one answer at a time for analysis. Both requests report their outcome to `useStaleOperations`,
 * which decides whether the next attempt continues the former operation or gets a new id. Failures
 * are stored as codes and become texts only when they are read. The `draft` part hands the
 * exercises over to be kept when the session expires, and `interruptedPreparation` finds them
 * again by the prefix of their name.
 */
import { computed, onMounted, reactive, ref } from 'vue'
import { api, type FunnelCard, type InterviewFeedback, type InterviewQuestion } from '@shared/api'
import type { KeptForm } from '@shared/composables/useKeptWork'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { feedbackErrorText, PREP_FINAL, prepErrorText } from './interviewErrors'
import { useStaleOperations } from './useStaleOperations'

/** The shortest answer that the AI judges. */
export const MIN_ANSWER_CHARS = 20

interface Exercise extends InterviewQuestion {
  answer: string
  feedback: InterviewFeedback | null
  /** The code of a failed analysis. */
  failure: { code: string | undefined } | null
}

const FORM = 'interview:'
/** What is kept when the session expires during a preparation. */
interface Interrupted {
  /**
   * The whole card is kept, not only its id, so that the preparation can be opened again from the
   * draft alone.
   */
  card: FunnelCard
  exercises: Exercise[]
}

/** The interrupted preparations that have already opened by themselves. */
const opened = new WeakSet<KeptForm<Interrupted>>()

/**
 * Returns the application whose preparation an expired session has interrupted, but only once: opened again, it has its
 * answers.
 */
export function interruptedPreparation(): FunnelCard | null {
  // The cast holds only for names that start with `FORM`, because other forms keep their drafts in
  // the same map. The name must therefore be checked before `typed.card` is read.
  for (const [name, kept] of keptDrafts as Map<string, KeptForm<Interrupted>>) {
    if (!name.startsWith(FORM) || opened.has(kept)) continue
    opened.add(kept)
    return kept.typed.card
  }
  return null
}

/** Interview questions for an application, and what the AI says about the user's answers. */
export function useInterviewPrep(card: FunnelCard) {
  const latest = useLatest()
  const { noteOutcome, staleRetryKey } = useStaleOperations()

  const loading = ref(true)
  /** `reason` is the thrown error, if the request failed as a whole. */
  const loadFailure = ref<{ code: string | undefined; reason?: unknown } | null>(null)
  const vacancyTitle = ref(card.vacancy_title)
  const exercises = ref<Exercise[]>([])
  const analysing = ref<number | null>(null)

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    loading.value = true
    loadFailure.value = null
    try {
      const answer = await api.interviewPrep({ application_id: card.id }, staleRetryKey('prep'))
      const code = apiErrorCode(answer)
      // Noted even if a newer load has begun, since the outcome tells about the operation on the
      // server and not about what is displayed.
      noteOutcome('prep', code)
      if (!isCurrent()) return
      // An accepted answer without questions counts as a failure too, with `ai_failed` if it has
      // no code.
      if (answer.ok === false || !answer.questions?.length) {
        loadFailure.value = { code: code ?? 'ai_failed' }
      } else {
        exercises.value = answer.questions.map((question) => ({
          ...question,
          answer: '',
          feedback: null,
          failure: null,
        }))
        vacancyTitle.value = answer.vacancy_title || vacancyTitle.value
      }
    } catch (reason) {
      const code = apiErrorCode(reason)
      noteOutcome('prep', code)
      // A load that has been overtaken must change neither the failure nor `loading`, which now
      // belong to the newer one.
      if (isCurrent()) loadFailure.value = { code, reason }
    }
    if (isCurrent()) loading.value = false
  }
  onMounted(load)

  const loadError = computed(() => {
    if (!loadFailure.value) return ''
    const { code, reason } = loadFailure.value
    // A text for the code comes first. Without one, a thrown error is described by `failureText`,
    // while an answer with an unknown code gets the `ai_failed` text.
    const known = prepErrorText(code)
    if (known) return known
    return reason
      ? failureText(reason, t('Не удалось загрузить вопросы.'))
      : (prepErrorText('ai_failed') ?? '')
  })

  // Spaces at the ends don't count: 19 letters and five spaces are still too short, 20 letters are
  // enough. A missing index counts as length 0.
  const isLongEnough = (index: number) =>
    (exercises.value[index]?.answer.trim().length ?? 0) >= MIN_ANSWER_CHARS
  const canAnalyze = (index: number) => analysing.value === null && isLongEnough(index)

  async function analyze(index: number): Promise<void> {
    const exercise = exercises.value[index]
    if (!exercise || !canAnalyze(index)) return
    const answer = exercise.answer.trim()
    // The answer is part of the scope, so an edited answer doesn't inherit the waiting time of an
    // analysis that is still in progress for the former text.
    const scope = `feedback:${index}:${answer}`
    // Set before the first await: until it is null again, `canAnalyze` is false for every index,
    // so a second click sends nothing.
    analysing.value = index
    exercise.failure = null
    const request = { question: exercise.question, answer, vacancy_title: vacancyTitle.value }
    try {
      const result = await api.interviewFeedback(request, staleRetryKey(scope))
      const code = apiErrorCode(result)
      noteOutcome(scope, code)
      // A failed repetition sets only `failure`; feedback from an earlier analysis stays.
      if (result.ok !== false && result.feedback) exercise.feedback = result.feedback
      else exercise.failure = { code }
    } catch (reason) {
      const code = apiErrorCode(reason)
      noteOutcome(scope, code)
      exercise.failure = { code }
    }
    analysing.value = null
  }

  return reactive({
    loading,
    loadError,
    canRetry: computed(() => !PREP_FINAL.includes(loadFailure.value?.code ?? '')),
    load,
    vacancyTitle,
    exercises,
    analysing,
    canAnalyze,
    analyze,
    /** For `useUnsavedWork`. */
    draft: {
      // The name must start with `FORM`, or `interruptedPreparation` won't find the draft. The id
      // keeps the drafts of different applications apart.
      name: () => `${FORM}${card.id}`,
      ready: () => exercises.value.length > 0,
      take: (): Interrupted => ({ card, exercises: exercises.value }),
      bringBack: (kept: Interrupted) => (exercises.value = kept.exercises),
    },
    errorOf: ({ failure }: Exercise) => (failure ? feedbackErrorText(failure.code) : ''),
    /** Answers and feedback exist only here. */
    hasWork: computed(
      () =>
        analysing.value !== null ||
        exercises.value.some(({ answer, feedback }) => feedback !== null || answer.trim() !== ''),
    ),
  })
}
