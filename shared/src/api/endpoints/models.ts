import { timeoutFor } from '@shared/api/timeouts'
import { announced, get, send } from './call'

export interface ModelEntry {
  id: string
  label: string
  description?: string | null
  free?: boolean
  /** A top-tier model. */
  requires_ultra?: boolean
  temporarily_unavailable?: boolean
}

export type ModelSetting = 'apply_model' | 'llm_model'

/** The model that is used at the moment, which may differ from the chosen one. */
export interface EffectiveModel {
  /** "unavailable": the chosen model doesn't work at the moment. */
  reason?: string | null
  effective?: string | null
  selected?: string | null
  default?: string | null
}

export type LLMProviderScope = 'cover_letter' | 'resume_tools' | 'all_generation'

export interface ModelCatalog {
  models?: ModelEntry[]
  default_model?: string | null
  effective?: Partial<Record<ModelSetting, EffectiveModel>> | null
  user_provider?: {
    model: string
    /** "*" means all features. */
    features?: string[]
    scope?: LLMProviderScope
  } | null
  user_provider_unavailable?: boolean
}

/** The user's own AI provider. The server returns only a hint of the key. */
export interface UserLLMProviderState {
  configured: boolean
  endpoint?: string | null
  model?: string | null
  scope?: LLMProviderScope | null
  key_hint?: string | null
}

export interface UserLLMProviderPayload {
  endpoint: string
  model: string
  scope: LLMProviderScope
  /** Set only when the user has typed a new key. */
  api_key?: string
}

export const modelEndpoints = {
  getModels: () => get<ModelCatalog>('/models'),
  getUserLLMProviderSettings: () => get<UserLLMProviderState>('/settings/llm-provider'),
  updateUserLLMProviderSettings: (data: UserLLMProviderPayload) =>
    announced('llm-provider-mutated', send<UserLLMProviderState>('PUT', '/settings/llm-provider', data)),
  testUserLLMProviderSettings: (data: UserLLMProviderPayload) =>
    send('POST', '/settings/llm-provider/test', data, {
      timeoutMs: timeoutFor('/settings/llm-provider/test'),
    }),
  deleteUserLLMProviderSettings: () =>
    announced('llm-provider-mutated', send('DELETE', '/settings/llm-provider')),
}
