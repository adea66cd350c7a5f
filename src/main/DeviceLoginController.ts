import type { DeviceLoginEvent, DeviceLoginStartResult } from '../bridge/channels'
import { type DeviceSession, isFilled, parseSession } from './deviceSession'
import { errorText } from './errorText'

const REQUEST_TIMEOUT_MS = 15_000

interface DeviceLoginOptions {
  apiOrigin: string
  http: typeof fetch
  /** What identifies this client to the server. */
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

/** What the user reads when the sidecar didn't take the new sign-in. */
export function sidecarErrorMessage(error: unknown): string {
  return errorText(error).includes('tasks_unfinished')
    ? 'Сначала заверши или отмени задачи в приложении, потом входи под другим аккаунтом.'
    : 'Локальный движок не принял вход. Перезапусти приложение и попробуй ещё раз.'
}

/**
 * Signs in with a code that the user confirms in the system's browser. A newer start or a cancel replaces the flow;
 * the older one notices after its next wait, and ends without a word.
 */
export class DeviceLoginController {
  /** Marks the current flow by identity; null when none may report any more. */
  private flow: object | null = null

  constructor(private readonly options: DeviceLoginOptions) {}

  /** Answers once the confirmation page is open; the outcome arrives as an event. */
  async start(): Promise<DeviceLoginStartResult> {
    const flow = {}
    this.flow = flow
    const answer = await this.post('/api/auth/device/start', {})
    if (answer.status === 404 || answer.status >= 500) return { mode: 'legacy' }
    if (!answer.ok) throw new Error(`Сервер отклонил запрос входа (${answer.status})`)
    const session = parseSession(await answer.json())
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
      const answer = await this.askForToken(session.deviceCode)
      if (this.flow !== flow) return
      if (answer.status === 'expired') break
      if (answer.status !== 'approved') continue
      if (isFilled(answer.token)) await this.finish(answer.token, flow)
      else this.end(flow, { phase: 'error', message: 'Сервер вернул пустой токен.' })
      return
    }
    if (this.flow === flow) this.end(flow, { phase: 'expired' })
  }

  /** Whatever goes wrong here may go right at the next poll, so every failure reads as "no answer yet". */
  private async askForToken(deviceCode: string): Promise<{ status?: unknown; token?: unknown }> {
    try {
      const answer = await this.post('/api/auth/device/token', { device_code: deviceCode })
      const body: unknown = answer.ok ? await answer.json() : null
      return typeof body === 'object' && body !== null ? body : {}
    } catch {
      return {}
    }
  }

  /** The sidecar gets the token first, so that it and the host never disagree about who is signed in. */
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
      // the failed sign-in is what the user hears of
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
