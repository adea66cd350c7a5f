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

/** What the store does with its link to the sidecar. This module only makes the link and keeps it up. */
export interface ConnectionDuties {
  /** Takes in what the sidecar has, before its events follow. */
  load(client: SidecarClient, health: SidecarHealth | null): Promise<void>
  /** The stream is open; `again` after a break that it mended by itself. */
  streamOpened(client: SidecarClient, again: boolean): void
  apply(event: SidecarStreamEvent): void
  /** The link is given up … */
  linkLost(): void
  /** … and a new one was made, or not. */
  linkReplaced(connected: boolean): void
}

const RETRIES = 20
const RETRY_DELAY_MS = 400

let duties: ConnectionDuties
let sidecar: SidecarClient | null = null
let initPromise: Promise<SidecarClient | null> | null = null
let closeStream: (() => void) | null = null
let stopLifecycle: (() => void) | undefined
let stopAuthWatch: (() => void) | undefined
/** Present while an attempt still looks for the sidecar. */
let searching: { askAgain: () => void } | null = null

/** Grows with every new link and every reset: what was read through the former one must be read again. */
export const connectionRevision = ref(0)

export function setConnectionDuties(value: ConnectionDuties): void {
  duties = value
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
    state.connectionLost = false
    await duties.load(client, health)
    if (!isCurrent()) return null
    openStream(client, isCurrent)
    stopAuthWatch ??= startAuthWatch()
    connectionRevision.value++
    return client
  } catch {
    if (isCurrent()) useToast().error(t('Не удалось подключиться к локальному движку.'))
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
      if (isCurrent()) duties.apply(event)
    },
    () => {
      if (!isCurrent() || state.connectionLost) return
      state.connectionLost = true
      void reconnection.call()
    },
    () => {
      if (!isCurrent()) return
      state.connectionLost = false
      duties.streamOpened(client, opened)
      opened = true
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
  duties.linkLost()
  dropLink()
  state.connectionLost = true
  const client = await init()
  if (!isCurrent()) return
  if (client) state.connectionLost = false
  duties.linkReplaced(client !== null)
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
  reconnection.forget()
  dropLink()
  connectionRevision.value++
}
