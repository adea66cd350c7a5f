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

/** What the store does when the connection to the sidecar changes. This module only makes it and keeps it up. */
export interface ConnectionHandlers {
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
/** Streams in a row that the sidecar has refused to open. */
let refusedStreams = 0
let stopLifecycle: (() => void) | undefined
let stopAuthWatch: (() => void) | undefined
/** Present while an attempt still looks for the sidecar. */
let searching: { askAgain: () => void } | null = null

/** Grows with every new link and every reset: what was read through the former one must be read again. */
export const connectionRevision = ref(0)

export function setConnectionHandlers(value: ConnectionHandlers): void {
  handlers = value
}

/** The client of the present link, without connecting. */
export const getSidecar = (): SidecarClient | null => sidecar

/** The connected client; null when the sidecar is out of reach, and the user has then been told. */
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
    // Before the first attempt, so that a sidecar slower than all the retries still gets its link.
    stopLifecycle ??= window.desktop?.onSidecarEvent((event) => {
      if (event.state === 'ready') onSidecarReady(event.info)
    })
    const client = await getSidecarReady(isCurrent)
    if (!isCurrent()) return null
    sidecar = client
    await syncSidecarAuth(client, true)
    if (!isCurrent()) return null
    // Whose board sessions it has, the sidecar only knows with the token.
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
 * Asks the host for the sidecar until one answers: for some eight seconds, and at once when the host reports it
 * ready. Right after a crash the host may still name the dead one.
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

/** Fails when nobody answers; a refusal is an answer. */
async function probe(client: SidecarClient): Promise<void> {
  try {
    await client.health()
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
  // The link may be quicker than the news of the sidecar that it leads to.
  if (initPromise && info && sidecar?.sameConnection(new SidecarClient(info))) return
  // Whatever is still being tried leads to the former sidecar.
  reconnection.forget()
  void reconnection.call()
}

/** Replaces the link; everything that still waits for the former one is overtaken. */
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

/** Looks whether the sidecar's token has changed: once, however many events say so. */
const authCheck = sharedCall(async () => {
  if (sidecar) await syncSidecarAuth(sidecar).catch(() => {})
})
export const checkAuthSession = authCheck.call

/** A renewal whose event was missed, as while the computer slept, is noticed when the user comes back. */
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
