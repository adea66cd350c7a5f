import { readonly, ref } from 'vue'

/** What changed on the server, told to the rest of the window. */
export type ServerStateEvent =
  'session-reset' | 'settings-mutated' | 'llm-provider-mutated' | 'hh-session-switched'

export type ServerStateListener = (event: ServerStateEvent) => void

let listeners: ServerStateListener[] = []

/** Subscribes to the bus; gives the function that unsubscribes. */
export function onServerStateEvent(listener: ServerStateListener): () => void {
  listeners = [...listeners, listener]
  return () => {
    const index = listeners.indexOf(listener)
    if (index >= 0) listeners = listeners.toSpliced(index, 1)
  }
}

/** Delivers synchronously: when this returns, every listener has run. */
export function notifyServerStateEvent(event: ServerStateEvent): void {
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (error) {
      console.warn('[serverStateBus] слушатель упал на', event, error)
    }
  }
}

const epoch = ref(0)
/** Raised at every session reset: slow work takes it before it waits and drops its result when it has changed. */
export const sessionEpoch = readonly(epoch)

onServerStateEvent((event) => {
  if (event === 'session-reset') epoch.value++
})
