/*
 * Offers the AI models that a user can choose and manages the user's own provider. A chosen model
 * is stored elsewhere as an id, and `effective` works out on each read which model really applies.
 * For the own provider, the address, model and scope are kept on the person with only a hint of
 * the key, and later saves and tests can fall back on that hint. The provider test is simulated:
 * it waits on the service's clock and decides from the values sent.
 */
import { oneOf, optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'

/**
 * Must name an entry of `MODELS` that is available, since `effective` falls back to it without a
 * further check.
 */
const DEFAULT_MODEL = 'balance-4'

const MODELS = [
  { id: 'balance-4', label: 'Баланс 4', description: 'Быстрая базовая модель', free: true },
  { id: 'lite-2', label: 'Лайт 2', description: 'Короткие и простые письма', free: true },
  {
    id: 'gpt-5.6-terra',
    label: 'GPT-5.6 Terra',
    description: 'Лучше всего пишет письма',
    requires_ultra: true,
  },
  { id: 'gpt-5.6-luna', label: 'GPT-5.6 Luna', description: 'Подробный разбор резюме', requires_ultra: true },
  {
    id: 'pero-xl',
    label: 'Перо XL',
    description: 'Живой русский язык',
    requires_ultra: true,
    temporarily_unavailable: true,
  },
]

/**
 * Also true for a model that is temporarily unavailable, so such a model can still be saved.
 */
export const isKnownModel = (id: string) => MODELS.some((model) => model.id === id)

/** The user's own AI provider. The key is not stored, because nothing here calls the provider. */
export interface OwnProvider {
  endpoint: string
  model: string
  scope: 'cover_letter' | 'resume_tools' | 'all_generation'
  keyHint: string
}

/**
 * Shared by saving and testing. The key is optional because a saved hint can take its place.
 */
const PROVIDER_FIELDS = {
  endpoint: text({ min: 1, max: 500 }),
  model: text({ min: 1, max: 200 }),
  scope: oneOf('cover_letter', 'resume_tools', 'all_generation'),
  api_key: optional(text({ min: 1, max: 500 })),
}

/**
 * What each scope covers, as sent with the list of models.
 */
const FEATURES = {
  cover_letter: ['cover_letter'],
  resume_tools: ['roast', 'rewrite', 'resume_builder'],
  all_generation: ['*'],
}

/** The model that is used. The default replaces a chosen one that is unavailable or no longer offered. */
function effective(selected: string | null) {
  // No choice gives `balance-4` with no reason. `pero-xl` gives `balance-4` with "unavailable",
  // and an id that isn't in the list gives it with "retired". `selected` keeps the user's choice
  // in each case.
  const model = MODELS.find(({ id }) => id === (selected ?? DEFAULT_MODEL))
  const failing = model?.temporarily_unavailable
  return {
    reason: failing ? 'unavailable' : model ? null : 'retired',
    effective: failing ? DEFAULT_MODEL : (model?.id ?? DEFAULT_MODEL),
    selected,
    default: DEFAULT_MODEL,
  }
}

function providerState({ ownProvider }: Person) {
  if (!ownProvider) return { configured: false, endpoint: null, model: null, scope: null, key_hint: null }
  const { keyHint, ...rest } = ownProvider
  return { configured: true, ...rest, key_hint: keyHint }
}

/**
 * Keeps the last four characters: a key that ends in 5678 becomes "…5678".
 */
const keyHintOf = (key: string) => `…${key.slice(-4)}`

/** Returns why an address can't be used, or null. The key must travel encrypted. */
function addressProblem(address: string): string | null {
  // Text that can't be parsed becomes null and gets the same message as a wrong protocol.
  const url = URL.canParse(address) ? new URL(address) : null
  if (url?.protocol !== 'https:') return 'Адрес должен начинаться с https://'
  return url.username || url.password ? 'В адресе не должно быть логина и пароля' : null
}

const CHECK_MS = 900
const SLOW_CHECK_MS = 25_000

export function modelEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /models', {
      // The model for applying falls back to the general model, and that one to the default.
      answer: (_, { settings, ownProvider }) => ({
        models: MODELS,
        default_model: DEFAULT_MODEL,
        effective: {
          apply_model: effective(settings.apply_model ?? settings.llm_model),
          llm_model: effective(settings.llm_model),
        },
        user_provider: ownProvider && {
          model: ownProvider.model,
          scope: ownProvider.scope,
          features: FEATURES[ownProvider.scope],
        },
        user_provider_unavailable: false,
      }),
    }),
    endpoint('GET /settings/llm-provider', { answer: (_, person) => providerState(person) }),
    endpoint('PUT /settings/llm-provider', {
      body: PROVIDER_FIELDS,
      answer: ({ body }, person) => {
        const problem = addressProblem(body.endpoint)
        if (problem) throw refuse(422, 'endpoint_invalid', problem)
        const { api_key: key, ...rest } = body
        // A saved key belongs to its address. Without a new key, the old hint is kept only if the
        // address is unchanged; otherwise `keyHint` is empty or false and the save is refused.
        const sameAddress = body.endpoint === person.ownProvider?.endpoint
        const keyHint = key ? keyHintOf(key) : sameAddress && person.ownProvider?.keyHint
        if (!keyHint) throw refuse(422, 'api_key_missing', 'Укажите API-ключ')
        person.ownProvider = { ...rest, keyHint }
        return providerState(person)
      },
    }),
    /** Succeeds unless the key or the model is "wrong". The model "slow" takes its time. */
    endpoint('POST /settings/llm-provider/test', {
      body: PROVIDER_FIELDS,
      answer: async ({ body }, person) => {
        // Only a hint is stored, so the comparison with "wrong" below is made between hints too.
        const key = body.api_key ? keyHintOf(body.api_key) : person.ownProvider?.keyHint
        // The wait comes before the checks, so a failing test takes as long as one that succeeds.
        await clock.pause(body.model === 'slow' ? SLOW_CHECK_MS : CHECK_MS)
        const problem =
          addressProblem(body.endpoint) ??
          (key ? null : 'Укажите API-ключ') ??
          (key === keyHintOf('wrong') ? 'Провайдер не принял ключ (401)' : null) ??
          (body.model === 'wrong' ? 'Провайдер не знает такую модель (404)' : null)
        // A failed test is a normal answer with `ok: false`, unlike the refusals thrown when
        // saving.
        return problem ? { ok: false, error: problem } : { ok: true }
      },
    }),
    endpoint('DELETE /settings/llm-provider', {
      // This drops the key hint too, so the next save needs a key again.
      answer: (_, person) => {
        person.ownProvider = null
        return { ok: true }
      },
    }),
  ]
}
