import { computed, onMounted, onScopeDispose, reactive, readonly, ref, shallowRef, watch } from 'vue'
import { api } from '@shared/api'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import {
  applyChecklistActions,
  type ChecklistAction,
  newChecklistAction,
  readChecklistDraft,
  writeChecklistDraft,
} from '@shared/lib/resumeChecklistStorage'
import { notifyServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'
import { quietly } from '@shared/utils/quietly'
import { CRITERIA } from './criteria'

const TICKING_PAUSE_MS = 500
/** Earlier versions of the checklist had other criteria. */
const OLD_KEYS = ['yvo_checklist', 'yvo_checklist_v2']
/** The server's error code. */
const OWNER_CHANGED = 'checklist_owner_changed'
const VALID_IDS: ReadonlySet<string> = new Set(CRITERIA.map(({ id }) => id))

/**
 * The user's ticks in the resume checklist. Each change is stored on this computer at once and sent to the server after
 * a pause. Until the server has confirmed it, it is applied again to every list that the server sends.
 */
export function useResumeChecklist() {
  const checked = shallowRef<ReadonlySet<string>>(new Set())
  /** The id of the user whose list it is; null until the server has named them. */
  const owner = ref<number | null>(null)
  const syncing = ref(false)
  const syncError = ref<(() => string) | null>(null)
  const criteriaChanged = ref(OLD_KEYS.some((key) => quietly(() => localStorage.getItem(key))))
  /** The one criterion whose hint is open. */
  const expandedHint = ref<string | null>(null)
  let pending: readonly ChecklistAction[] = []
  let running: AbortController | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function show(ticked: ReadonlySet<string>): void {
    checked.value = ticked
    if (owner.value !== null)
      writeChecklistDraft(owner.value, { checked: [...ticked], pending: [...pending] })
  }

  function toggle(id: string): void {
    if (owner.value === null) return
    const action = newChecklistAction(id, !checked.value.has(id))
    pending = [...pending, action]
    show(applyChecklistActions(checked.value, [action]))
    scheduleSync()
  }

  function toggleHint(id: string): void {
    expandedHint.value = expandedHint.value === id ? null : id
  }

  function scheduleSync(): void {
    clearTimeout(timer)
    timer = setTimeout(() => void sync(), TICKING_PAUSE_MS)
  }

  /** Sends the changes and reads the list. Does nothing while it is already running. */
  async function sync(): Promise<void> {
    if (!running) await run()
  }

  async function run(isSecondAttempt = false): Promise<void> {
    const own = new AbortController()
    running = own
    syncing.value = true
    try {
      await exchange(own.signal)
      // An earlier error stays until now, so that the page doesn't move with every attempt.
      syncError.value = null
    } catch (failure) {
      if (own.signal.aborted) return
      if ((failure as Error).message === OWNER_CHANGED) return startOver(isSecondAttempt)
      syncError.value = owner.value === null ? notLoaded : notSynced
    }
    running = undefined
    syncing.value = false
    if (pending.length > 0 && !syncError.value) scheduleSync()
  }

  /** Throws when it is aborted, also if the answer has already arrived. */
  async function exchange(signal: AbortSignal): Promise<void> {
    const { user_id: ownerId } = await api.authMe({ signal })
    signal.throwIfAborted()
    if (!Number.isSafeInteger(ownerId) || ownerId <= 0) throw new Error('no user')
    if (owner.value === null) showDraftOf(ownerId)
    else if (owner.value !== ownerId) throw new Error(OWNER_CHANGED)

    const { checked: listed } = await api.getResumeChecklist({ ownerId, signal })
    signal.throwIfAborted()
    if (!Array.isArray(listed)) throw new Error('no list')
    const valid = listed.filter((id) => VALID_IDS.has(id))
    const isOutdated = valid.length < listed.length
    if (isOutdated) criteriaChanged.value = true

    const sent = pending
    const merged = applyChecklistActions(valid, sent)
    show(merged)
    if (sent.length === 0 && !isOutdated) return
    const answer = await api.updateResumeChecklist([...merged], { ownerId, signal })
    signal.throwIfAborted()
    if (!answer?.ok) throw new Error('not saved')
    pending = pending.filter((action) => !sent.includes(action))
    show(applyChecklistActions(merged, pending))
  }

  function showDraftOf(ownerId: number): void {
    const draft = readChecklistDraft(ownerId, VALID_IDS)
    owner.value = ownerId
    pending = draft.pending
    checked.value = applyChecklistActions(draft.checked, pending)
  }

  /** Another user is signed in. If the server still says so after a new start, only the user can try again. */
  async function startOver(isSecondAttempt: boolean): Promise<void> {
    if (isSecondAttempt) return forgetOwner()
    // Calls `forgetOwner`.
    notifyServerStateEvent('session-reset')
    syncError.value = null
    await run(true)
  }

  /** The stored draft stays: it is read again when its owner returns. */
  function forgetOwner(): void {
    stop()
    owner.value = null
    pending = []
    checked.value = new Set()
    expandedHint.value = null
    syncing.value = false
    syncError.value = otherOwner
  }

  function stop(): void {
    clearTimeout(timer)
    running?.abort()
    running = undefined
  }

  watch(sessionEpoch, forgetOwner, { flush: 'sync' })
  onMounted(sync)
  useReconnect(() => {
    if (syncError.value) void sync()
  })
  onScopeDispose(stop)

  return reactive({
    checked,
    percent: computed(() => Math.round((checked.value.size / CRITERIA.length) * 100)),
    /** The list has an owner, and can be changed. */
    ready: computed(() => owner.value !== null),
    toggle,
    expandedHint: readonly(expandedHint),
    toggleHint,
    sync,
    syncing: readonly(syncing),
    syncError: computed(() => syncError.value?.() ?? ''),
    /** Ticks of an earlier version were left out. */
    criteriaChanged: readonly(criteriaChanged),
  })
}

const notLoaded = () => t('Не удалось загрузить твой чек-лист. Проверь соединение и повтори.')
const notSynced = () =>
  t(
    'Не удалось синхронизировать отметки. Твои изменения сохранены на этом устройстве — повтори при восстановлении связи.',
  )
const otherOwner = () => t('Аккаунт изменился. Загрузи свой чек-лист заново.')
