import { computed, onScopeDispose, reactive, readonly, ref, shallowRef } from 'vue'
import {
  api,
  ApiError,
  type Envelope,
  forgetOperations,
  type InterviewTurn,
  type ResumeBuilderAnswer,
  type ResumeBuilderDraft,
  type ResumeBuilderRun,
  type ResumeBuilderSuggestion,
} from '@shared/api'
import { draftErrorText, ERROR_RU } from '@shared/components/resumeBuilder/builderTexts'
import { useTargetAccount } from '@shared/components/resumeBuilder/useTargetAccount'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { resumeId } from '@shared/lib/resumeSelection'
import { resumesQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'
import { wordsOf } from '@shared/utils/wordsOf'
import { serializeSettings } from './useDirtyTracker'
import { useLatest } from './useLatest'
import { useSerialPoll } from './useSerialPoll'

const QUESTIONS = 10
/** The user can ask for the draft after that many questions. */
const ENOUGH_QUESTIONS = 3
const POLL_MS = 2000
const POLL_BACKOFF_MAX_MS = 15_000
const POLL_DEADLINE_MS = 15 * 60_000
const READ_BACK_MS = 5000

type BuilderPhase = 'start' | 'chat' | 'draft' | 'publishing' | 'done' | 'failed'

const PHASE_OF_STATUS: Partial<Record<string, BuilderPhase>> = {
  interviewing: 'chat',
  drafted: 'draft',
  publishing: 'publishing',
  published: 'done',
}

/**
 * Creates a new resume, from the first question to its publication on HH. All data is on the server, which calls one
 * such resume a "run". Only one is open here at a time. The functions never throw: if something fails, `error` says
 * why.
 */
export function useResumeBuilder() {
  const phase = ref<BuilderPhase>('start')
  const run = shallowRef<ResumeBuilderRun | null>(null)
  const runId = ref<number | null>(null)
  const question = shallowRef<InterviewTurn | null>(null)
  const draft = shallowRef<ResumeBuilderDraft | null>(null)
  const asked = ref(0)
  const max = ref(QUESTIONS)
  const error = ref('')
  const draftFieldErrors = shallowRef<Readonly<Record<string, string>>>({})
  const busy = ref(false)
  const suggesting = ref<string | null>(null)
  const model = ref<string | null>(null)
  const publishStalled = ref(false)
  const account = useTargetAccount()

  /** Ignores answers that arrive after the user has closed the resume or signed out. */
  const latest = useLatest(sessionEpoch)
  /**
   * The request of `restore`. It has to be aborted before the next one, because the browser would make an equal request
   * wait for it.
   */
  let reading: AbortController | undefined
  onScopeDispose(() => reading?.abort())
  /**
   * Whether it is known which resume is unfinished on the server. If not, find out before starting a new one, which
   * would replace it.
   */
  let activeRunKnown = false
  /** The id of the resume that the user has closed to start a new one. */
  let leftRunId: number | null = null

  const poll = useSerialPoll(refresh, {
    intervalMs: POLL_MS,
    errorThreshold: Infinity,
    backoffMaxMs: POLL_BACKOFF_MAX_MS,
    deadlineMs: POLL_DEADLINE_MS,
    onStop: (reason) => {
      if (reason === 'deadline' && phase.value === 'publishing') publishStalled.value = true
    },
  })

  function fail(code: string | null | undefined): void {
    error.value = wordsOf(ERROR_RU, code ?? '') ?? t('Ошибка. Попробуй ещё раз.')
  }

  function failFrom(failure: unknown, fallback?: string): void {
    const known = wordsOf(ERROR_RU, apiErrorCode(failure) ?? '')
    const isAnswered = failure instanceof ApiError && failure.status > 0
    const unknown = isAnswered ? t('Ошибка. Попробуй ещё раз.') : t('Сеть недоступна.')
    error.value = known ?? fallback ?? failureText(failure, unknown)
  }

  /** Runs a request of which only one can run at a time. Returns false if another one is running, or if it failed. */
  async function exclusively(work: (isCurrent: () => boolean) => Promise<boolean>): Promise<boolean> {
    if (busy.value) return false
    const isCurrent = latest.capture()
    busy.value = true
    error.value = ''
    try {
      return await work(isCurrent)
    } catch (failure) {
      if (isCurrent()) failFrom(failure)
      return false
    } finally {
      busy.value = false
    }
  }

  async function start(targetRole: string, chosenModel: string | null): Promise<void> {
    if (busy.value) return
    // Ignore the answer of `restore` if it arrives later: it would replace the new resume.
    latest.cancel()
    reading?.abort()
    await exclusively(async (isCurrent) => {
      if (!activeRunKnown && (await openUnfinishedRun(isCurrent))) return false
      const answer = await api.resumeBuilderStart({ target_role: targetRole, model: chosenModel })
      if (!isCurrent()) return false
      if (!answer.ok || !answer.run_id || !answer.turn) {
        fail(answer.error)
        return false
      }
      activeRunKnown = true
      runId.value = answer.run_id
      model.value = answer.model ?? model.value
      asked.value = 0
      applyTurn(answer.turn)
      return true
    })
  }

  /**
   * Looks for an unfinished resume, which starting a new one would replace, and opens it. Returns false only if there is
   * none.
   */
  async function openUnfinishedRun(isCurrent: () => boolean): Promise<boolean> {
    const answer = await api.resumeBuilderActive().catch((failure: unknown) => {
      // So a server may say that there is none. A proxy says the same of a server that restarts: the next start asks again.
      if (failure instanceof ApiError && failure.status === 404) return { ok: false, error: null, run: null }
      throw failure
    })
    const { error: code, run: found } = answer
    if (!isCurrent()) return true
    if (!found && code && code !== 'run_not_found') {
      fail(code)
      return true
    }
    activeRunKnown = answer.ok === true
    if (!found || found.status === 'published' || found.id === leftRunId) return false
    hydrate(found)
    if (phase.value !== 'failed')
      error.value = t('У тебя есть незаконченное резюме — вот оно. Продолжи его или начни заново.')
    return true
  }

  function applyTurn(turn: InterviewTurn, number = asked.value + 1): void {
    // The page may have shown a message of its own during the request.
    error.value = ''
    if (turn.kind === 'draft' && turn.draft) {
      draft.value = turn.draft
      question.value = null
      phase.value = 'draft'
      return
    }
    question.value = turn
    asked.value = number
    phase.value = 'chat'
  }

  function takeTurn(body: ResumeBuilderAnswer): Promise<boolean> {
    const id = runId.value
    if (id === null) return Promise.resolve(false)
    return exclusively(async (isCurrent) => {
      const number = asked.value
      try {
        const answer = await api.resumeBuilderTurn(id, { ...body, model: model.value }, null, number)
        if (!isCurrent()) return false
        if (!answer.ok || !answer.turn) {
          fail(answer.error)
          return false
        }
        max.value = answer.max || max.value
        applyTurn(answer.turn, answer.asked ?? undefined)
        return true
      } catch (failure) {
        return await readBack(
          failure,
          isCurrent,
          (now) => now.status !== 'interviewing' || askedIn(now) > number,
        )
      }
    })
  }

  /**
   * Call it after a failed request. If only the answer was lost, the server may have done its work: then this loads the
   * result and returns true. Otherwise it throws `failure`.
   */
  async function readBack(
    failure: unknown,
    isCurrent: () => boolean,
    isDone: (now: ResumeBuilderRun) => boolean,
  ): Promise<boolean> {
    if (runId.value !== null && isAnswerLost(failure)) {
      const context = { signal: AbortSignal.timeout(READ_BACK_MS) }
      const answer = await api.resumeBuilderRun(runId.value, context).catch(() => null)
      if (answer?.run && isCurrent() && isDone(answer.run)) {
        hydrate(answer.run)
        return true
      }
    }
    throw failure
  }

  async function saveDraft(edited: ResumeBuilderDraft): Promise<boolean> {
    if (runId.value === null) return false
    const isCurrent = latest.capture()
    draftFieldErrors.value = {}
    error.value = ''
    try {
      const answer = await api.resumeBuilderUpdateDraft(runId.value, edited)
      if (!isCurrent()) return false
      if (answer.ok && answer.draft) {
        draft.value = answer.draft
        error.value = ''
        return true
      }
      draftFieldErrors.value = Object.fromEntries(
        (answer.errors ?? []).map((problem) => [problem.loc, draftErrorText(problem)]),
      )
      fail(answer.error)
    } catch (failure) {
      const isSaved = ({ draft: held }: ResumeBuilderRun) =>
        serializeSettings(held) === serializeSettings(edited)
      if (await readBack(failure, isCurrent, isSaved).catch(() => false)) {
        // Reading a resume that could not be published sets the error again.
        error.value = ''
        return true
      }
      if (isCurrent())
        failFrom(failure, t('Не удалось сохранить черновик. Проверь соединение и попробуй ещё раз.'))
    }
    return false
  }

  /**
   * Call it when jobs or schools are added or removed. The errors contain their indexes, which are wrong from then on.
   */
  function clearDraftErrors(): void {
    if (!Object.keys(draftFieldErrors.value).length) return
    draftFieldErrors.value = {}
    if (error.value === wordsOf(ERROR_RU, 'draft_invalid')) error.value = ''
  }

  /**
   * Lets the AI write a text, and returns null if that failed. Only one text is written at a time, but other requests
   * can run beside it.
   */
  async function suggest(wanted: ResumeBuilderSuggestion): Promise<string | null> {
    if (runId.value === null || suggesting.value) return null
    const isCurrent = latest.capture()
    suggesting.value = 'index' in wanted ? `${wanted.target}:${wanted.index}` : wanted.target
    error.value = ''
    try {
      const answer = await api.resumeBuilderSuggest(runId.value, { ...wanted, model: model.value })
      if (!isCurrent()) return null
      if (answer.ok && answer.text) return answer.text
      fail(answer.error)
    } catch (failure) {
      if (isCurrent()) failFrom(failure)
    } finally {
      if (isCurrent()) suggesting.value = null
    }
    return null
  }

  async function publish(): Promise<void> {
    const id = runId.value
    if (id === null) return
    await exclusively(async (isCurrent) => {
      await account.confirm()
      if (!isCurrent()) return false
      let answer: Envelope
      try {
        answer = await api.resumeBuilderPublish(id)
      } catch (failure) {
        return await readBack(failure, isCurrent, ({ status }) =>
          ['publishing', 'published'].includes(status),
        )
      }
      if (!isCurrent()) return false
      if (answer.ok) follow()
      else fail(answer.error)
      return Boolean(answer.ok)
    })
  }

  function follow(): void {
    phase.value = 'publishing'
    error.value = ''
    recheckPublish()
  }

  /** Checks the publication again after it has taken too long. */
  function recheckPublish(): void {
    publishStalled.value = false
    poll.start()
  }

  async function refresh(signal: AbortSignal): Promise<boolean> {
    if (runId.value === null) return true
    const answer = await api.resumeBuilderRun(runId.value, { signal })
    if (signal.aborted || !answer.ok || !answer.run) return false
    run.value = answer.run
    const { status, error_code: code } = answer.run
    if (status === 'published') {
      phase.value = 'done'
      error.value = ''
      // The user has a new resume on HH, so the list has to be loaded again.
      resumesQuery.invalidate()
    } else if (status === 'failed') {
      phase.value = 'failed'
      fail(code || 'crashed')
    }
    return phase.value !== 'publishing'
  }

  /** Chooses the published resume for the user's applications. */
  async function selectResume(): Promise<boolean> {
    if (runId.value === null) return false
    const isCurrent = latest.capture()
    error.value = ''
    try {
      await account.requireOwner()
    } catch (failure) {
      if (isCurrent()) failFrom(failure)
      return false
    }
    const id = runId.value
    if (id === null) return false
    try {
      let answer: Envelope = { ok: true }
      await changeOnServer(async () => (answer = await api.resumeBuilderSelectResume(id)), isSelected)
      if (!answer.ok && isCurrent()) fail(answer.error)
      return Boolean(answer.ok)
    } catch (failure) {
      if (isCurrent())
        failFrom(failure, t('Не удалось выбрать резюме. Проверь соединение и попробуй ещё раз.'))
      return false
    } finally {
      // Reload these even after a failure, because only the answer may have been lost.
      resumesQuery.invalidate()
      notifyServerStateEvent('settings-mutated')
    }
  }

  async function isSelected(): Promise<boolean> {
    const { hh_resume_url: url } = run.value ?? {}
    const { selected_resume_url: selected } = await api.getResumeContext()
    return Boolean(url && selected && resumeId(selected) === resumeId(url))
  }

  /** Opens a resume or, without an id, the user's unfinished one. Does nothing if a new one is started meanwhile. */
  async function restore(id?: number): Promise<void> {
    const isCurrent = latest.begin()
    reading?.abort()
    reading = new AbortController()
    const { signal } = reading
    try {
      const answer = await (id === undefined
        ? api.resumeBuilderActive({ signal })
        : api.resumeBuilderRun(id, { signal }))
      if (!isCurrent()) return
      activeRunKnown = id === undefined && answer.ok === true
      if (answer.ok && answer.run) hydrate(answer.run)
      else if (id !== undefined) fail('run_not_found')
    } catch (failure) {
      if (!isCurrent() || id === undefined) return
      // If the server can't be reached, that doesn't mean that the resume doesn't exist.
      if (isAnswerLost(failure)) failFrom(failure)
      else fail('run_not_found')
    }
  }

  function hydrate(found: ResumeBuilderRun): void {
    // If the answer to its start was lost, the next start would otherwise return this resume again.
    forgetOperations('resume-builder-start')
    run.value = found
    runId.value = found.id
    draft.value = found.draft ?? null
    model.value = found.model ?? null
    asked.value = askedIn(found)
    const text = found.transcript?.findLast(({ role }) => role === 'assistant')?.text
    question.value = text === undefined ? null : { kind: 'question', text }
    phase.value = PHASE_OF_STATUS[found.status] ?? 'failed'
    if (phase.value === 'chat' && !question.value) phase.value = 'start'
    if (phase.value === 'failed') fail(found.error_code || 'crashed')
    if (phase.value === 'publishing') follow()
  }

  /** Closes the resume. It stays on the server until a new one is started. */
  function reset(): void {
    latest.cancel()
    poll.stop()
    account.reset()
    leftRunId = runId.value
    phase.value = 'start'
    run.value = null
    runId.value = null
    question.value = null
    draft.value = null
    asked.value = 0
    error.value = ''
    draftFieldErrors.value = {}
    suggesting.value = null
  }

  return reactive({
    phase: readonly(phase),
    run,
    runId: readonly(runId),
    question,
    /** The draft as it is saved on the server. */
    draft,
    asked: readonly(asked),
    max: readonly(max),
    /** The error message, in Russian or already translated. */
    error,
    draftErrors: computed(() => [...new Set(Object.values(draftFieldErrors.value))]),
    /** Error messages by the path of their field. */
    draftFieldErrors,
    busy: readonly(busy),
    /** The field for which the AI is writing a text: "about", "experience:1" and so on. */
    suggesting: readonly(suggesting),
    model,
    publishStalled: readonly(publishStalled),
    progress: computed(() => run.value?.progress ?? null),
    canFinish: computed(() => phase.value === 'chat' && asked.value >= ENOUGH_QUESTIONS),
    start,
    answer: (text: string) => takeTurn({ answer: text }),
    skip: () => takeTurn({ skip: true }),
    finish: () => takeTurn({ finish: true }),
    saveDraft,
    clearDraftErrors,
    suggest,
    publish,
    recheckPublish,
    selectResume,
    restore,
    reset,
  })
}

export type ResumeBuilder = ReturnType<typeof useResumeBuilder>

const askedIn = ({ transcript }: ResumeBuilderRun): number =>
  (transcript ?? []).filter(({ role }) => role === 'assistant').length
