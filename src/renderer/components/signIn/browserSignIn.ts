import { setToken } from '@/auth'
import { API_ORIGIN } from '@/lib/apiOrigin'
import { desktopBridge } from '@/lib/desktopBridge'
import { exchangeCode } from '@/lib/exchangeCode'
import { isTasksUnfinished, SidecarClient, type SidecarStreamEvent } from '@/lib/SidecarClient'

/** How long the sidecar's event stream may take to open. */
const STREAM_TIMEOUT_MS = 5000
/** How long the user has to sign in. */
const CALLBACK_TIMEOUT_MS = 300_000

/** Why a sign-in failed. `useSignIn` has the messages. */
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
  /** Stops waiting for the browser. */
  signal: AbortSignal
  /** Called when the browser is being opened. */
  onLeave: () => void
  /** Called when the browser has reported back. */
  onReturn: () => void
}

type Callback = Extract<SidecarStreamEvent, { type: 'oauth_callback' }>

/**
 * Signs in on the service's page in the system browser, which then sends a one-time code to the sidecar. Used when the
 * service doesn't support device codes. Rejects with a `SignInError`.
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

/** Waits for the sidecar's `oauth_callback` event. The browser is opened once the event stream is, so that none is missed. */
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
        // After that, the stream reconnects by itself.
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

/** Stores the new token in the sidecar, then in the host. When the host refuses, the sidecar gets the old token back. */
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
