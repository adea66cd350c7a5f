import { ref } from 'vue'
import { syncSidecarAuth } from '@/auth'
import { desktopBridge } from '@/lib/desktopBridge'
import {
  SidecarClient,
  type SidecarHealth,
  SidecarRequestError,
  type SidecarStreamEvent,
} from '@/lib/SidecarClient'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { sharedCall } from '@shared/lib/sharedCall'
import type { SidecarInfo } from '../../../bridge/channels'
import { state } from './runChannel'
import { beginInEpoch, raiseStoreEpoch } from './storeEpoch'

/** What the store does when the connection to the sidecar changes. This module only keeps the connection up. */
interface ConnectionHandlers {
  /** Reads what the sidecar has. Awaited before the event stream opens. */
  onConnect(client: SidecarClient, health: SidecarHealth | null): Promise<void>
  onStreamOpen(client: SidecarClient): void
  onEvent(event: SidecarStreamEvent): void
  /** Called before each reconnection. */
  onDisconnect(): void
  /** Called after each reconnection, also after a failed one. */
  onReconnect(connected: boolean): void
}

const RETRIES = 20
const RETRY_DELAY_MS = 400
const STREAM_RETRY_MS = 1000
const MAX_STREAM_RETRY_MS = 30_000

let handlers: ConnectionHandlers
let sidecar: SidecarClient | null = null
let initPromise: Promise<SidecarClient | null> | null = null
let closeStream: (() => void) | null = null
/** How many event streams in a row the sidecar has refused. */
let refusedStreams = 0
let stopLifecycle: (() => void) | undefined
let stopAuthWatch: (() => void) | undefined
/** Set while `getSidecarReady` is looking for the sidecar. */
let searching: { askAgain: () => void } | null = null

/** Changes with each new connection and each sign-out, after which pages read from the sidecar again. */
export const connectionRevision = ref(0)

export function setConnectionHandlers(value: ConnectionHandlers): void {
  handlers = value
}

/** Returns the current client without connecting. */
export const getSidecar = (): SidecarClient | null => sidecar

/** Connects if necessary and returns the client. Returns null, after a message to the user, when that fails. */
export function init(): Promise<SidecarClient | null> {
  if (initPromise) return initPromise
  const isCurrent = beginInEpoch()
  initPromise = doInit(isCurrent).then((client) => {
    if (!client && isCurrent()) initPromise = null
    return client
  })
  return initPromise
}

async function doInit(isCurrent: () => boolean): Promise<SidecarClient | null> {
  try {
    // Subscribed before the first attempt: a sidecar that starts too slowly for all retries is still noticed.
    stopLifecycle ??= window.desktop?.onSidecarEvent((event) => {
      if (event.state === 'ready') onSidecarReady(event.info)
    })
    const client = await getSidecarReady(isCurrent)
    if (!isCurrent()) return null
    sidecar = client
    await syncSidecarAuth(client, true)
    if (!isCurrent()) return null
    // The sidecar needs the token to know whose board sessions it has.
    const health = await client.health().catch(() => null)
    if (!isCurrent()) return null
    await handlers.onConnect(client, health)
    if (!isCurrent()) return null
    openStream(client, isCurrent)
    stopAuthWatch ??= startAuthWatch()
    connectionRevision.value++
    return client
  } catch {
    if (isCurrent()) {
      state.connectionLost = true
      useToast().error(t('Не удалось подключиться к локальному движку.'))
    }
    return null
  }
}

/**
 * Asks the host for the sidecar until one answers: for about eight seconds, and again at once when the host reports
 * it ready. Right after a crash, the host may still return the dead one.
 */
async function getSidecarReady(isCurrent: () => boolean): Promise<SidecarClient> {
  const search = { askAgain: () => {} }
  searching = search
  try {
    for (let retries = RETRIES; ; retries--) {
      const ready = new Promise<void>((resolve) => {
        search.askAgain = resolve
      })
      try {
        const client = new SidecarClient(await desktopBridge().getSidecar())
        await probe(client)
        return client
      } catch (error) {
        if (retries === 0 || !isCurrent()) throw error
      }
      await Promise.race([ready, new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))])
    }
  } finally {
    if (searching === search) searching = null
  }
}

/** Throws when there is no answer. A refusal counts as one. */
async function probe(client: SidecarClient): Promise<void> {
  try {
    await client.awaitHealth()
  } catch (error) {
    if (!(error instanceof SidecarRequestError)) throw error
  }
}

function openStream(client: SidecarClient, isCurrent: () => boolean): void {
  let opened = false
  closeStream?.()
  closeStream = client.events(
    (event) => {
      if (isCurrent()) handlers.onEvent(event)
    },
    () => {
      if (!isCurrent()) return
      state.connectionLost = true
      closeStream?.()
      closeStream = null
      if (opened) return void reconnection.call()
      const pause = Math.min(STREAM_RETRY_MS * 2 ** refusedStreams++, MAX_STREAM_RETRY_MS)
      setTimeout(() => {
        if (isCurrent()) void reconnection.call()
      }, pause)
    },
    () => {
      if (!isCurrent()) return
      state.connectionLost = false
      refusedStreams = 0
      opened = true
      handlers.onStreamOpen(client)
    },
  )
}

function onSidecarReady(info: SidecarInfo | null): void {
  if (searching) return searching.askAgain()
  // The store may already be connected to the sidecar that this event reports.
  if (initPromise && info && sidecar?.sameConnection(new SidecarClient(info))) return
  // An attempt that is still in progress leads to the previous sidecar.
  reconnection.forget()
  void reconnection.call()
}

/** Connects anew. Everything that waits for the previous connection ignores its answer. */
const reconnection = sharedCall(async () => {
  raiseStoreEpoch()
  const isCurrent = beginInEpoch()
  handlers.onDisconnect()
  dropLink()
  state.connectionLost = true
  const client = await init()
  if (isCurrent()) handlers.onReconnect(client !== null)
})

function dropLink(): void {
  closeStream?.()
  closeStream = null
  sidecar = null
  initPromise = null
  authCheck.forget()
}

/** Checks whether the sidecar's token has changed. Several events share one request. */
const authCheck = sharedCall(async () => {
  if (sidecar) await syncSidecarAuth(sidecar).catch(() => {})
})
export const checkAuthSession = authCheck.call

/** Notices a renewed token whose event was missed, for example while the computer was asleep. */
function startAuthWatch(): () => void {
  const check = () => {
    if (!document.hidden) void checkAuthSession()
  }
  document.addEventListener('visibilitychange', check)
  return () => document.removeEventListener('visibilitychange', check)
}

export function resetConnection(): void {
  stopAuthWatch?.()
  stopAuthWatch = undefined
  raiseStoreEpoch()
  stopLifecycle?.()
  stopLifecycle = undefined
  refusedStreams = 0
  reconnection.forget()
  dropLink()
  connectionRevision.value++
}
