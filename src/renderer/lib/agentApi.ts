import { getAuthHeader } from '@/auth'
import type { DashboardSummary, LimitsSummary } from '@shared/api'
import { t } from '@shared/i18n'
import { API_ORIGIN } from './apiOrigin'
import type { PlatformKey } from './sidecar/runRecords'

/** Whether the user has a resume on the service. */
export interface AgentSession {
  has_resume?: boolean
}

export interface ApplyConfig {
  query_default?: string
  filters?: {
    min_match_score?: number
    exclude_keywords?: string
    remote_only?: boolean
    work_format?: string[]
    salary_min?: number
    description_keywords?: string
    exclude_in_description?: boolean
  }
  blacklist?: string[]
}

/** For a few simple requests to the service that need no time-outs and no detailed errors. */
export async function serverFetch<T>(path: string, init: RequestInit = {}): Promise<T> {
  const authorization = getAuthHeader()
  const headers = new Headers({ 'Content-Type': 'application/json' })
  if (authorization) headers.set('Authorization', authorization)
  new Headers(init.headers).forEach((value, name) => headers.set(name, value))
  const answer = await fetch(`${API_ORIGIN}/api${path}`, { ...init, headers })
  if (!answer.ok)
    throw new Error((await detailOf(answer)) || t('Ошибка сервера ({p0})', { p0: answer.status }))
  return (await answer.json()) as T
}

async function detailOf(answer: Response): Promise<string> {
  try {
    const body = (await answer.json()) as { detail?: unknown } | null
    return typeof body?.detail === 'string' ? body.detail : ''
  } catch {
    return ''
  }
}

export const getAgentSession = (platform: PlatformKey = 'hh', init?: RequestInit) =>
  serverFetch<AgentSession>(`/agent/session?platform=${platform}`, init)

export const getDashboard = (init?: RequestInit) => serverFetch<DashboardSummary>('/dashboard', init)

export const getLimits = (init?: RequestInit) => serverFetch<LimitsSummary>('/limits', init)

export const getApplyConfig = (platform: PlatformKey = 'hh') =>
  serverFetch<ApplyConfig>(`/agent/apply-config?platform=${platform}`)

/** The page has only one button, so it can't wait forever. */
const EXCHANGE_TIMEOUT_MS = 30_000

/** Exchanges the one-time code of a sign-in through the browser for a token. */
export const exchangeCode = (code: string) =>
  serverFetch<{ token: string }>('/auth/exchange-code', {
    method: 'POST',
    body: JSON.stringify({ code }),
    signal: AbortSignal.timeout(EXCHANGE_TIMEOUT_MS),
  })
