import { computed, onScopeDispose, reactive, ref, watch } from 'vue'
import { isAuthenticated } from '@/auth'
import {
  type NetworkingContact,
  type NetworkingContactPatch,
  type NetworkingContactStatus,
  type NetworkingOutcome,
  type NetworkingQueueSnapshot,
  type SidecarClient,
  SidecarRequestError,
} from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { CONFIRMED_TEXT, isFinished, MESSAGE_FIELDS, type MessageField, NO_METRICS } from './contactStages'

type ContactId = NetworkingContact['id']
type Patch = Omit<NetworkingContactPatch, 'id'>

/** A sidecar that hangs is restarted only after the better part of a minute. No card stays locked for that long. */
const ANSWER_MS = 15_000

/** Throws when there is no answer in time. */
async function inTime<Answer>(request: Promise<Answer>): Promise<Answer> {
  await waitAtMost(ANSWER_MS, request)
  return Promise.race([request, Promise.reject(new Error('no answer'))])
}

export type NetworkingQueue = ReturnType<typeof useNetworkingQueue>

/**
 * The people whom networking runs write to, the user's unsaved texts for them, and the user's decisions. A decision
 * shows once the sidecar has stored it.
 */
export function useNetworkingQueue() {
  const store = useRunStore()
  const toast = useToast()

  const contacts = ref<NetworkingContact[]>([])
  const metrics = ref(NO_METRICS)
  /** Texts that differ from the stored ones. */
  const drafts = store.messageDrafts
  const savingContacts = reactive(new Set<ContactId>())
  const contactErrors = reactive(new Map<ContactId, string>())
  const queueLoading = ref(false)
  const queueLoaded = ref(false)
  /** In Russian; the page translates it. */
  const queueError = ref('')
  const lastLoadedAt = ref<string | null>(null)
  const hasPendingChanges = computed(() => savingContacts.size > 0 || drafts.size > 0)

  /** Every change of a contact makes the reloads under way void: their answers may be from before it. */
  const queueGeneration = useLatest()
  const account = useLatest()
  let reloadIsDue = false
  let disposed = false

  const contactOf = (id: ContactId) => contacts.value.find((contact) => contact.id === id)
  const messageValue = (contact: NetworkingContact, field: MessageField) =>
    drafts.get(contact.id)?.[field] ?? contact[field] ?? ''

  async function connect(): Promise<SidecarClient> {
    const client = store.getSidecar() ?? (await store.init())
    if (!client) throw new Error('no sidecar')
    return client
  }

  async function reloadQueue(): Promise<void> {
    if (disposed) return
    const isCurrent = queueGeneration.begin()
    reloadIsDue = false
    queueLoading.value = true
    const fail = () => {
      if (!isCurrent()) return
      queueError.value = 'Не удалось обновить очередь. Проверь подключение и повтори.'
      queueLoading.value = false
    }
    // An answer that comes later still counts.
    const limit = setTimeout(fail, ANSWER_MS)
    try {
      const client = await connect()
      if (!isCurrent()) return
      const snapshot = await client.networkingQueue()
      if (!isCurrent() || store.getSidecar() !== client) return
      if (!snapshot.ok || !Array.isArray(snapshot.contacts)) throw new Error('no queue')
      accept(snapshot)
    } catch {
      fail()
    } finally {
      clearTimeout(limit)
      if (isCurrent()) queueLoading.value = false
    }
  }

  function accept(snapshot: NetworkingQueueSnapshot): void {
    const before = new Map(contacts.value.map(({ id, status }) => [id, status]))
    contacts.value = snapshot.contacts
    metrics.value = snapshot.metrics?.total ? snapshot.metrics : metrics.value
    for (const id of drafts.keys()) {
      const contact = contactOf(id)
      // No editor shows the texts of such a person any more, but they would go on blocking every run.
      if (!contact || isFinished(contact)) drafts.delete(id)
      else if (dropStoredTexts(contact)) contactErrors.delete(id)
    }
    for (const id of contactErrors.keys()) {
      if (contactOf(id)?.status !== before.get(id)) contactErrors.delete(id)
    }
    queueLoaded.value = true
    lastLoadedAt.value = new Date().toISOString()
    queueError.value = ''
  }

  /** Removes the drafts that equal the stored texts. Returns whether there were any. */
  function dropStoredTexts(contact: NetworkingContact): boolean {
    const draft = drafts.get(contact.id)
    const stored = MESSAGE_FIELDS.filter((field) => draft?.[field] === (contact[field] ?? ''))
    for (const field of stored) setDraft(contact, field, contact[field] ?? '')
    return stored.length > 0
  }

  function setDraft(contact: NetworkingContact, field: MessageField, text: string): void {
    const draft = { ...drafts.get(contact.id) }
    if (text === (contact[field] ?? '')) delete draft[field]
    else draft[field] = text
    if (Object.keys(draft).length > 0) drafts.set(contact.id, draft)
    else drafts.delete(contact.id)
  }

  function editMessage(contact: NetworkingContact, field: MessageField, text: string): void {
    if (!savingContacts.has(contact.id)) setDraft(contact, field, text)
  }

  function voidReloads(): void {
    reloadIsDue ||= queueLoading.value
    queueGeneration.cancel()
    queueLoading.value = false
  }

  /**
   * Sends a change of one contact. `send` returns what `apply` needs. If the answer is lost, `readBack` returns the same
   * from the stored contact, or undefined if the change isn't there.
   */
  async function change<Answer>(
    id: ContactId,
    steps: {
      send: (client: SidecarClient) => Promise<Answer>
      readBack: (stored: NetworkingContact) => Answer | undefined
      apply: (contact: NetworkingContact, answer: Answer) => void
      fail: () => void
    },
  ): Promise<void> {
    const isSameAccount = account.capture()
    savingContacts.add(id)
    contactErrors.delete(id)
    voidReloads()
    const request = async () => {
      const client = await connect()
      return steps.send(client).catch(async (failure: unknown) => {
        const isRefusal = failure instanceof SidecarRequestError
        const stored = isRefusal || !isSameAccount() ? undefined : await storedContact(id)
        const found = stored && steps.readBack(stored)
        if (found === undefined) throw failure
        return found
      })
    }
    const sent = request()
    try {
      const answer = await inTime(sent)
      if (!isSameAccount()) return
      voidReloads()
      const contact = contactOf(id)
      if (contact) steps.apply(contact, answer)
    } catch {
      if (!isSameAccount()) return
      steps.fail()
      // A run or another window may have changed the contact, or the sidecar may still carry the request out.
      reloadIsDue = true
      // A hanging sidecar may answer the reload first.
      void sent.then(reloadQueue, () => {})
    } finally {
      savingContacts.delete(id)
      if (reloadIsDue && savingContacts.size === 0) void reloadQueue()
    }
  }

  async function storedContact(id: ContactId): Promise<NetworkingContact | undefined> {
    const { contacts: stored } = await (await connect()).networkingQueue()
    return stored.find((contact) => contact.id === id)
  }

  async function updateContact(id: ContactId, patch: Patch): Promise<void> {
    const shown = contactOf(id)
    if (!shown || savingContacts.has(id)) return
    const { status } = patch
    const field = status && status in CONFIRMED_TEXT && CONFIRMED_TEXT[status as keyof typeof CONFIRMED_TEXT]
    const body: Patch = field ? { ...patch, [field]: messageValue(shown, field) } : patch
    await change(id, {
      send: async (client) => {
        await client.updateNetworkingContact({ id, ...body })
        return true
      },
      readBack: (stored) =>
        Object.entries(body).every(([key, value]) => (stored[key as keyof Patch] ?? '') === value) ||
        undefined,
      apply: (contact) => {
        Object.assign(contact, body)
        if (isFinished(contact)) drafts.delete(id)
        else dropStoredTexts(contact)
      },
      fail: () => {
        contactErrors.set(id, t('Не удалось сохранить. Текст остался в карточке — попробуй ещё раз.'))
        toast.error(t('Не удалось сохранить изменение.'))
      },
    })
  }

  const saveDraft = (contact: NetworkingContact, field: MessageField) =>
    updateContact(contact.id, { [field]: messageValue(contact, field) })

  /** Saves all unsaved texts, without confirming any. */
  async function saveDrafts(): Promise<void> {
    await Promise.all([...drafts].map(([id, texts]) => updateContact(id, { ...texts })))
  }

  /** Stores what the user found out about a message that may not have been sent. */
  async function resolveContact(id: ContactId, outcome: NetworkingOutcome): Promise<void> {
    const before = contactOf(id)?.status
    if (savingContacts.has(id)) return
    await change<NetworkingContactStatus>(id, {
      send: async (client) => (await client.resolveNetworkingContact(id, outcome)).status,
      readBack: ({ status }) => (status === before ? undefined : status),
      apply: (contact, status) => {
        contact.status = status
      },
      fail: () =>
        contactErrors.set(
          id,
          t('Не удалось сохранить результат проверки. Останови запуск и попробуй ещё раз.'),
        ),
    })
  }

  /** After a sign-out or a change of account, nothing of the former user stays. */
  function forgetAccount(): void {
    account.cancel()
    queueGeneration.cancel()
    reloadIsDue = false
    contacts.value = []
    metrics.value = NO_METRICS
    drafts.clear()
    contactErrors.clear()
    queueLoaded.value = queueLoading.value = false
    queueError.value = ''
  }

  watch(
    () => store.connectionRevision,
    () => {
      if (store.getSidecar()) void reloadQueue()
      else forgetAccount()
    },
  )
  watch(
    () => store.connectionLost,
    (isLost) => {
      if (isLost) {
        queueError.value = 'Связь с локальным движком потеряна. Последние данные могут быть устаревшими.'
      }
    },
  )
  watch(queueLoaded, (isLoaded) => (store.messageDraftsShown = isLoaded), { flush: 'sync' })
  onScopeDispose(() => {
    disposed = true
    store.messageDraftsShown = false
    // A user whose session has expired couldn't save them, and finds them here after signing in again.
    if (isAuthenticated() && queueLoaded.value) drafts.clear()
  })

  return reactive({
    contacts,
    metrics,
    drafts,
    savingContacts,
    contactErrors,
    queueLoading,
    queueLoaded,
    queueError,
    lastLoadedAt,
    hasPendingChanges,
    messageValue,
    reloadQueue,
    editMessage,
    saveDraft,
    saveDrafts,
    updateContact,
    resolveContact,
  })
}
