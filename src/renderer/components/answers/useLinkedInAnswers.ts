import { computed, onActivated, onScopeDispose, reactive, ref, watch } from 'vue'
import { applicationUrl } from '@/lib/linkedinAnswers'
import {
  type LinkedInAnswerHub,
  type LinkedInScreeningQuestion,
  type SavedLinkedInAnswer,
  type SidecarClient,
  SidecarRequestError,
} from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { groupByVacancy, isManual } from './screeningQuestions'
import { type Reset, useAnswerEdits } from './useAnswerEdits'

const RELOAD_MS = 5000

export type LinkedInAnswers = ReturnType<typeof useLinkedInAnswers>

const changed = () => t('Анкета изменилась. Обновите данные перед сохранением.')

/** Why an answer could not be saved. */
const SAVE_REFUSALS: Words = {
  answers_changed: changed,
  owner_changed: changed,
  invalid_answer: () => t('Ответ не подходит к полю. Проверьте формат и допустимые значения.'),
}

const saveError = (error: unknown) =>
  wordsOf(SAVE_REFUSALS, error instanceof Error ? error.message : '') ??
  t('Не удалось сохранить ответ. Изменения остаются в форме.')

/**
 * Answers to the questions of LinkedIn application forms. They are read again whenever a run may have changed them;
 * `busy` returns true while one is in progress.
 */
export function useLinkedInAnswers(busy: () => boolean) {
  const store = useRunStore()
  const toast = useToast()
  const latest = useLatest()
  const { hub, profile, profileRevision, dirty, edits, accept, editAnswer, isStored } = useAnswerEdits()

  const expanded = ref(false)
  const error = ref('')
  const loading = ref(false)
  const saving = ref(false)
  /** A read that was requested during another request. It starts when that one ends. */
  let pendingRead: 'plain' | 'discarding' | null = null
  let removed = false

  const groups = computed(() => groupByVacancy(hub.value?.questions ?? []))

  async function connect(): Promise<SidecarClient> {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    return client
  }

  function show(data: LinkedInAnswerHub, reset?: Reset): void {
    if (accept(data, reset)) expanded.value = true
    error.value = ''
  }

  /** `discard` replaces all unsaved edits with what is stored. */
  async function load(discard = false): Promise<void> {
    if (removed) return
    if (loading.value || saving.value) {
      if (discard || !pendingRead) pendingRead = discard ? 'discarding' : 'plain'
      return
    }
    loading.value = true
    const isCurrent = latest.begin()
    try {
      const data = await (await connect()).linkedinAnswers()
      if (isCurrent()) show(data, discard ? 'all' : undefined)
    } catch {
      if (isCurrent()) error.value = t('Не удалось загрузить анкету. Повторите попытку.')
    } finally {
      loading.value = false
      flushRefresh()
    }
  }

  function flushRefresh(): void {
    if (!pendingRead || loading.value || saving.value) return
    const discard = pendingRead === 'discarding'
    pendingRead = null
    void load(discard)
  }

  /**
   * Runs one write at a time and ignores the answer of a read in progress. Returns true when the write was stored. If its
   * answer is lost, `isStored` tells that from what the sidecar has.
   */
  async function write(
    send: (client: SidecarClient, owner: LinkedInAnswerHub['owner_id']) => Promise<LinkedInAnswerHub>,
    isStored: (hub: LinkedInAnswerHub) => boolean,
    { said, reset }: { said?: string; reset?: Reset } = {},
  ): Promise<boolean> {
    if (!hub.value || saving.value) return false
    const { owner_id: owner } = hub.value
    saving.value = true
    const isCurrent = latest.begin()
    try {
      const data = await send(await connect(), owner).catch(async (failure: unknown) => {
        if (failure instanceof SidecarRequestError) throw failure
        const stored = await (await connect()).linkedinAnswers()
        if (stored.owner_id !== owner || !isStored(stored)) throw failure
        return stored
      })
      if (!isCurrent()) return false
      show(data, reset)
      if (said) toast.success(said)
      return true
    } catch (reason) {
      if (isCurrent()) error.value = saveError(reason)
      return false
    } finally {
      saving.value = false
      flushRefresh()
    }
  }

  async function saveProfile(): Promise<void> {
    const edited = profile.value
    if (!edited) return
    await write(
      (client, owner) => client.saveLinkedinProfile(owner, profileRevision.value, edited),
      (hub) => JSON.stringify(hub.profile) === JSON.stringify(edited),
      { said: t('Анкета сохранена. Агент будет использовать её в откликах.'), reset: 'profile' },
    )
  }

  async function saveAnswer({ id, can_remember: canRemember }: LinkedInScreeningQuestion): Promise<boolean> {
    const edit = edits.get(id)
    if (!edit || edit.value === null || edit.value === '') return false
    const { value, revision, remember } = edit
    return write(
      (client, owner) => client.saveLinkedinAnswer(id, owner, revision, value, canRemember && remember),
      ({ questions }) =>
        questions.some((each) => each.id === id && each.answer === value && each.revision !== revision),
      { said: t('Ответ сохранён.') },
    )
  }

  async function forgetAnswer({ key, scope, revision }: SavedLinkedInAnswer): Promise<void> {
    await write(
      (client, owner) => client.forgetLinkedinAnswer(owner, key, scope, revision),
      ({ saved_answers: saved }) => !saved.some((each) => each.key === key && each.scope === scope),
    )
  }

  /**
   * Returns whether the user can apply to a vacancy again: always for a check, with all answers saved for a real
   * application.
   */
  function mayRetry(url: string, check: boolean): boolean {
    if (busy() || saving.value || dirty.value || !applicationUrl(url)) return false
    const questions = groups.value.find((group) => group.url === url)?.questions ?? []
    return check || questions.every((question) => !isManual(question) && isStored(question))
  }

  void load()
  onActivated(() => load())
  const timer = setInterval(() => {
    if (busy()) void load()
  }, RELOAD_MS)
  watch(busy, (isBusy) => {
    if (!isBusy) void load()
  })
  const stopListening = store.onEvent(() => {
    if (!store.running) void load()
  })
  onScopeDispose(() => {
    removed = true
    clearInterval(timer)
    stopListening()
  })

  return reactive({
    hub,
    profile,
    dirty,
    edits,
    groups,
    expanded,
    error,
    loading,
    saving,
    load,
    editAnswer,
    isStored,
    saveProfile,
    saveAnswer,
    forgetAnswer,
    mayRetry,
  })
}
