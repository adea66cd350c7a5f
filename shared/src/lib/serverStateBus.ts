import { readonly, ref } from 'vue'

/** Changes on the server that several parts of the window must know about. */
export type ServerStateEvent =
  'session-reset' | 'settings-mutated' | 'llm-provider-mutated' | 'hh-session-switched'

type ServerStateListener = (event: ServerStateEvent) => void

let listeners: ServerStateListener[] = []

/** Adds a listener. Returns the function that removes it. */
export function onServerStateEvent(listener: ServerStateListener): () => void {
  listeners = [...listeners, listener]
  return () => {
    const index = listeners.indexOf(listener)
    if (index >= 0) listeners = listeners.toSpliced(index, 1)
  }
}

const resetListeners = new Set<() => void>()

/**
 * Calls `listener` before a "session-reset", while all data of the session is still there. Returns the function that
 * removes it.
 */
export function beforeSessionReset(listener: () => void): () => void {
  resetListeners.add(listener)
  return () => void resetListeners.delete(listener)
}

/** Calls all listeners before it returns. */
export function notifyServerStateEvent(event: ServerStateEvent): void {
  const early = event === 'session-reset' ? [...resetListeners] : []
  for (const listener of [...early, ...listeners]) {
    try {
      listener(event)
    } catch (error) {
      console.warn('[serverStateBus] слушатель упал на', event, error)
    }
  }
}

const epoch = ref(0)
/** Goes up at every "session-reset". Read it before an `await`: if it has changed afterwards, ignore the result. */
export const sessionEpoch = readonly(epoch)

onServerStateEvent((event) => {
  if (event === 'session-reset') epoch.value++
})
