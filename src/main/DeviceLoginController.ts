import type { DeviceLoginEvent, DeviceLoginStartResult } from '../bridge/channels'
import { type DeviceSession, isFilled, parseSession } from './deviceSession'
import { errorText } from './errorText'

const REQUEST_TIMEOUT_MS = 15_000

interface DeviceLoginOptions {
  apiOrigin: string
  http: typeof fetch
  /** Headers that identify this client to the server. */
  headers: Record<string, string>
  openExternal: (url: string) => Promise<void>
  pushToken: (jwt: string) => Promise<void>
  clearSidecarToken: () => Promise<void>
  getSavedToken: () => Promise<string | null>
  saveToken: (jwt: string) => Promise<void>
  onEvent: (event: DeviceLoginEvent) => void
  sleep: (ms: number) => Promise<unknown>
  now: () => number
}

/** The message for a sign-in that the sidecar did not accept. */
export function sidecarErrorMessage(error: unknown): string {
  return errorText(error).includes('tasks_unfinished')
    ? 'Сначала заверши или отмени задачи в приложении, потом входи под другим аккаунтом.'
    : 'Локальный движок не принял вход. Перезапусти приложение и попробуй ещё раз.'
}

/**
 * Signs in with a code that the user confirms in the system's browser. Only one sign-in runs at a time: starting or
 * cancelling replaces `this.flow`, and the earlier sign-in stops silently when it notices that after its next wait.
 */
export class DeviceLoginController {
  /** Identifies the current sign-in; null when there is none. */
  private flow: object | null = null

  constructor(private readonly options: DeviceLoginOptions) {}

  /** Resolves when the confirmation page is open. The result of the sign-in arrives later, through `onEvent`. */
  async start(): Promise<DeviceLoginStartResult> {
    const flow = {}
    this.flow = flow
    const response = await this.post('/api/auth/device/start', {})
    if (response.status === 404 || response.status >= 500) return { mode: 'legacy' }
    if (!response.ok) throw new Error(`Сервер отклонил запрос входа (${response.status})`)
    const session = parseSession(await response.json())
    if (!session) return { mode: 'legacy' }
    if (this.flow !== flow) throw new Error('Вход прерван: начат новый вход')

    const { userCode, verificationUrl } = session
    await this.options.openExternal(verificationUrl)
    void this.poll(session, flow)
    return { mode: 'device', userCode, verificationUrl }
  }

  cancel(): void {
    this.flow = null
  }

  private async poll(session: DeviceSession, flow: object): Promise<void> {
    const { sleep, now } = this.options
    const deadline = now() + session.expiresIn * 1000
    while (this.flow === flow && now() < deadline) {
      await sleep(session.interval * 1000)
      if (this.flow !== flow) return
      const response = await this.requestToken(session.deviceCode)
      if (this.flow !== flow) return
      if (response.status === 'expired') break
      if (response.status !== 'approved') continue
      if (isFilled(response.token)) await this.finish(response.token, flow)
      else this.end(flow, { phase: 'error', message: 'Сервер вернул пустой токен.' })
      return
    }
    if (this.flow === flow) this.end(flow, { phase: 'expired' })
  }

  /** Returns an empty object if the request fails: the next poll may succeed. */
  private async requestToken(deviceCode: string): Promise<{ status?: unknown; token?: unknown }> {
    try {
      const response = await this.post('/api/auth/device/token', { device_code: deviceCode })
      const body: unknown = response.ok ? await response.json() : null
      return typeof body === 'object' && body !== null ? body : {}
    } catch {
      return {}
    }
  }

  /**
   * Sends the token to the sidecar first and stores it afterwards. If it can't be stored, the sidecar gets its
   * previous token back.
   */
  private async finish(token: string, flow: object): Promise<void> {
    const { getSavedToken, pushToken, saveToken } = this.options
    let savedToken: string | null
    try {
      savedToken = await getSavedToken()
      if (this.flow !== flow) return
      await pushToken(token)
    } catch (error) {
      if (this.flow === flow) this.end(flow, { phase: 'error', message: sidecarErrorMessage(error) })
      return
    }
    // from here on the sign-in completes even if it is cancelled
    try {
      await saveToken(token)
    } catch {
      await this.restoreSidecar(savedToken)
      this.end(flow, { phase: 'error', message: 'Не удалось подтвердить вход. Попробуй ещё раз.' })
      return
    }
    this.end(flow, { phase: 'success' })
  }

  private async restoreSidecar(savedToken: string | null): Promise<void> {
    const { pushToken, clearSidecarToken } = this.options
    try {
      await (savedToken === null ? clearSidecarToken() : pushToken(savedToken))
    } catch {
      // the user already sees that the sign-in failed
    }
  }

  private end(flow: object, event: DeviceLoginEvent): void {
    if (this.flow === flow) this.flow = null
    this.options.onEvent(event)
  }

  private post(path: string, body: object): Promise<Response> {
    const { apiOrigin, headers, http } = this.options
    return http(new URL(path, apiOrigin), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
  }
}
