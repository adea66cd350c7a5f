import { ref } from 'vue'
import type { ModelCatalog } from '@shared/api'
import { modelsQuery } from '@shared/lib/serverQueries'

const models = [
  { id: 'deepseek-chat', label: 'DeepSeek', description: 'Быстрая базовая модель', free: true },
  { id: 'lite-2', label: 'Лайт 2', description: 'Короткие и простые письма', free: true },
  { id: 'claude-sonnet-5', label: 'Claude Sonnet 5', requires_ultra: true },
  {
    id: 'claude-opus-5',
    label: 'Claude Opus 5',
    description: 'Живой русский язык',
    requires_ultra: true,
    temporarily_unavailable: true,
  },
  {
    id: 'gpt-5.6-terra',
    label: 'GPT-5.6 Terra',
    description: 'Лучше всего пишет письма',
    requires_ultra: true,
  },
  { id: 'gemini-4-pro', label: 'Gemini 4 Pro', requires_ultra: true },
  { id: 'pero-xl', label: 'Перо XL', requires_ultra: true },
]
const effective = {
  apply_model: { reason: 'unavailable', selected: 'claude-opus-5', effective: 'deepseek-chat' },
}
const catalog: ModelCatalog = { models, default_model: 'deepseek-chat', effective }

const ANSWERS = {
  ready: () => Response.json(catalog),
  'base models only': () => Response.json({ ...catalog, models: models.slice(0, 2) }),
  'own provider': () =>
    Response.json({ ...catalog, user_provider: { model: 'qwen3-235b', features: ['*'] } }),
  'provider not checked': () => Response.json({ ...catalog, user_provider_unavailable: true }),
  slow: () => new Promise<Response>((answer) => setTimeout(() => answer(Response.json(catalog)), 5000)),
  failing: () => Response.json({ detail: 'down' }, { status: 500 }),
}
export const CATALOG_STATES = Object.keys(ANSWERS) as (keyof typeof ANSWERS)[]
export const catalogState = ref(CATALOG_STATES[0]!)

const passOn = window.fetch.bind(window)
/** Answers requests for the catalogue and the settings here, since no service stands behind the gallery. */
window.fetch = async (request, ...rest) => {
  const address = request instanceof Request ? request.url : String(request)
  if (address.endsWith('/models')) return ANSWERS[catalogState.value]()
  return address.endsWith('/settings') ? Response.json({}) : passOn(request, ...rest)
}

export function showCatalog(state: keyof typeof ANSWERS) {
  catalogState.value = state
  modelsQuery.clear()
}
