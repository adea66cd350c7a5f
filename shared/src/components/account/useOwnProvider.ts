import { computed, reactive, readonly, ref } from 'vue'
import {
  api,
  type LLMProviderScope,
  type UserLLMProviderPayload,
  type UserLLMProviderState,
} from '@shared/api'
import { serializeSettings } from '@shared/composables/useDirtyTracker'
import { useLoad } from '@shared/composables/useLoad'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { modelsQuery } from '@shared/lib/serverQueries'
import { sessionEpoch } from '@shared/lib/serverStateBus'

type Operation = 'test' | 'save' | 'delete'
type TextField = 'endpoint' | 'model' | 'apiKey'

const NOT_CONNECTED: UserLLMProviderState = { configured: false }

interface Fields {
  endpoint: string
  model: string
  apiKey: string
  scope: LLMProviderScope
}

/** The server never returns the key, and the form doesn't keep it. */
const fieldsOf = ({ endpoint, model, scope }: UserLLMProviderState): Fields => ({
  endpoint: endpoint ?? '',
  model: model ?? '',
  apiKey: '',
  scope: scope ?? 'cover_letter',
})

/** The user's own AI provider: its form, and the requests that check, save and delete it. */
export function useOwnProvider() {
  const fields = reactive(fieldsOf(NOT_CONNECTED))
  const operation = ref<Operation | null>(null)
  const error = ref('')
  /** The field that the error is about, if it is about one. */
  const errorField = ref<TextField>()
  const success = ref('')

  const stored = useLoad(
    () => api.getUserLLMProviderSettings(),
    (failure) => failureText(failure, t('Не удалось загрузить настройки AI-модели')),
    { onAnswer: fill },
  )

  function fill(state: UserLLMProviderState): void {
    Object.assign(fields, fieldsOf(state))
  }

  const leavePrompt = ref(false)
  /** The user has typed something that isn't saved. */
  const dirty = computed(() => {
    if (!stored.data || !(fields.endpoint + fields.model + fields.apiKey).trim()) return false
    return serializeSettings(fields) !== serializeSettings(fieldsOf(stored.data))
  })
  const { resolveLeave } = useUnsavedWork({
    name: () => 'own-provider',
    dirty,
    saving: computed(() => operation.value === 'save'),
    prompt: leavePrompt,
    ready: () => stored.data !== null,
    // The key is kept nowhere.
    take: () => ({ ...fields, apiKey: '' }),
    saved: () => fieldsOf(stored.data ?? NOT_CONNECTED),
    bringBack: (typed) => Object.assign(fields, typed),
  })

  function clearFeedback(): void {
    error.value = ''
    errorField.value = undefined
    success.value = ''
  }

  /** What the form sends, or null when something is missing. Without a new key the server keeps the stored one. */
  function payload(): UserLLMProviderPayload | null {
    const endpoint = fields.endpoint.trim()
    const model = fields.model.trim()
    const key = fields.apiKey.trim()
    if (!endpoint) return refuse('endpoint', t('Укажите URL API endpoint'))
    if (!model) return refuse('model', t('Укажите ID модели'))
    if (!key && !stored.data?.configured)
      return refuse('apiKey', t('Введите API-ключ для первого подключения'))
    // The stored key must not go to another address.
    if (!key && endpoint !== stored.data?.endpoint?.trim())
      return refuse('apiKey', t('Введите новый API-ключ при смене endpoint'))
    return { endpoint, model, scope: fields.scope, ...(key && { api_key: key }) }
  }

  function refuse(field: TextField, text: string): null {
    error.value = text
    errorField.value = field
    return null
  }

  /** Runs one operation at a time. `work` returns the text for its success. */
  async function run(name: Operation, fallback: string, work: () => Promise<string>): Promise<void> {
    operation.value = name
    try {
      success.value = await work()
    } catch (failure) {
      error.value = failureText(failure, fallback)
    } finally {
      operation.value = null
    }
  }

  async function test(): Promise<void> {
    if (operation.value) return
    clearFeedback()
    const data = payload()
    if (!data) return
    await run('test', t('Не удалось проверить подключение'), async () => {
      await api.testUserLLMProviderSettings(data)
      return t('Подключение работает')
    })
  }

  async function save(): Promise<void> {
    if (operation.value) return
    clearFeedback()
    const data = payload()
    if (!data) return
    await run('save', t('Не удалось сохранить подключение'), async () => {
      const before = stored.data
      await change(api.updateUserLLMProviderSettings(data), ({ configured, key_hint: keyHint, ...now }) => {
        // The key itself never comes back. A first one has arrived if there is a connection at all.
        const hasKey = !data.api_key || !before?.configured || keyHint !== before.key_hint
        return (
          configured &&
          hasKey &&
          now.endpoint === data.endpoint &&
          now.model === data.model &&
          now.scope === data.scope
        )
      })
      return t('Подключение сохранено')
    })
  }

  async function remove(): Promise<void> {
    if (operation.value || !stored.data?.configured) return
    clearFeedback()
    await run('delete', t('Не удалось удалить подключение'), async () => {
      await change(
        api.deleteUserLLMProviderSettings().then(() => NOT_CONNECTED),
        ({ configured }) => !configured,
      )
      return t('Подключение удалено')
    })
  }

  /**
   * Shows the new state, and reads the models again, because the pickers show the user's own one in their place. After
   * a failure `isDone` checks what the server has stored: it may have carried the request out, and its answer was lost.
   */
  async function change(
    request: Promise<UserLLMProviderState>,
    isDone: (stored: UserLLMProviderState) => boolean,
  ): Promise<void> {
    const session = sessionEpoch.value
    const state = await request.catch(async (failure: unknown) => {
      const now = await api.getUserLLMProviderSettings().catch(() => null)
      if (now && isDone(now)) return now
      throw failure
    })
    if (sessionEpoch.value !== session) return
    stored.update(() => state)
    fill(state)
    modelsQuery.clear()
    await modelsQuery.refresh().catch(() => modelsQuery.clear())
  }

  async function saveAndLeave(): Promise<void> {
    await save()
    if (!dirty.value) resolveLeave(true)
  }

  function load(): Promise<boolean> {
    clearFeedback()
    return stored.load()
  }

  return reactive({
    fields,
    configured: computed(() => stored.data?.configured === true),
    keyHint: computed(() => stored.data?.key_hint),
    loading: computed(() => stored.loading),
    loadError: computed(() => stored.error),
    operation: readonly(operation),
    error: readonly(error),
    errorField: readonly(errorField),
    success: readonly(success),
    clearFeedback,
    load,
    dirty,
    test,
    save,
    remove,
    leavePrompt: readonly(leavePrompt),
    saveAndLeave,
    resolveLeave,
  })
}
