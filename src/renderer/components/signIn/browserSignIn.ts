import { setToken } from '@/auth'
import { exchangeCode } from '@/lib/agentApi'
import { API_ORIGIN } from '@/lib/apiOrigin'
import { desktopBridge } from '@/lib/desktopBridge'
import { isTasksUnfinished, SidecarClient, type SidecarStreamEvent } from '@/lib/SidecarClient'

/** How long the sidecar's event stream may take to open, and how long the user has from then on. */
const STREAM_TIMEOUT_MS = 5000
const CALLBACK_TIMEOUT_MS = 300_000

/** What kept a sign-in from succeeding; the page words it. */
export type SignInFailure = 'not-opened' | 'timed-out' | 'declined' | 'tasks-unfinished' | 'not-finished'

export class SignInError extends Error {
  override readonly name = 'SignInError'

  constructor(
    readonly failure: SignInFailure,
    cause?: unknown,
  ) {
    super(failure, { cause })
  }
}

interface Options {
  /** Ends the wait; what the browser brings later is not acted on. */
  signal: AbortSignal
  /** The browser is asked to open … */
  onLeave: () => void
  /** … and has brought the user back. */
  onReturn: () => void
}

type Callback = Extract<SidecarStreamEvent, { type: 'oauth_callback' }>

/**
 * Signs in on the service's own page in the system browser, which then comes back to the sidecar with a one-time code:
 * the way for a service that knows no device codes. Fails with a `SignInError`.
 */
export async function signInThroughBrowser({ signal, onLeave, onReturn }: Options): Promise<void> {
  const { client, callback } = await askBrowser(signal, onLeave).catch((error: unknown) => {
    throw error instanceof SignInError ? error : new SignInError('not-opened', error)
  })
  onReturn()
  if (callback.error) throw new SignInError('declined')
  try {
    await takeToken(client, callback.code ?? '')
  } catch (error) {
    throw new SignInError(isTasksUnfinished(error) ? 'tasks-unfinished' : 'not-finished', error)
  }
}

async function askBrowser(signal: AbortSignal, onLeave: () => void) {
  const info = await desktopBridge().getSidecar()
  const client = new SidecarClient(info)
  await client.expectCallback()
  signal.throwIfAborted()
  const callback = await hearCallback(client, signal, () => {
    onLeave()
    return desktopBridge().openExternal(`${API_ORIGIN}/api/auth/yandex/login?desktop_port=${info.port}`)
  })
  return { client, callback }
}

/** Listens for the callback, and opens the browser only once nothing can be missed any more. */
function hearCallback(
  client: SidecarClient,
  signal: AbortSignal,
  openBrowser: () => Promise<void>,
): Promise<Callback> {
  return new Promise((resolve, reject) => {
    let opened = false
    let timer = setTimeout(fail, STREAM_TIMEOUT_MS, 'not-opened')
    const stopListening = client.events(
      (event) => {
        if (event.type !== 'oauth_callback') return
        stop()
        resolve(event)
      },
      () => {
        // Later breaks mend themselves.
        if (!opened) fail('not-opened')
      },
      () => {
        if (opened) return
        opened = true
        clearTimeout(timer)
        timer = setTimeout(fail, CALLBACK_TIMEOUT_MS, 'timed-out')
        openBrowser().catch(() => fail('not-opened'))
      },
    )
    signal.addEventListener('abort', () => fail('not-finished'), { once: true })

    function stop() {
      clearTimeout(timer)
      stopListening()
    }
    function fail(failure: SignInFailure) {
      stop()
      reject(new SignInError(failure))
    }
  })
}

/**
 * The sidecar takes the new token first, since it may refuse; when the host then does, the sidecar goes back to the
 * former one.
 */
async function takeToken(client: SidecarClient, code: string): Promise<void> {
  const { token } = await exchangeCode(code)
  const former = await desktopBridge()
    .getToken()
    .catch(() => null)
  await client.setAuthToken(token)
  try {
    await setToken(token)
  } catch (error) {
    const putBack = former === null ? client.clearAuthToken() : client.setAuthToken(former)
    await putBack.catch(() => {})
    throw error
  }
}
