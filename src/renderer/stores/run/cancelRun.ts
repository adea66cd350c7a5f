import { getSidecar, init } from './connection'
import { state } from './runChannel'
import { beginInEpoch } from './storeEpoch'

/** Stops the single run or the search for vacancies. Throws "cancel_failed" when the sidecar can't be reached. */
export async function cancel(): Promise<'sent' | 'already' | 'idle'> {
  if (state.stopping) return 'already'
  const isCurrent = beginInEpoch()
  const connected = getSidecar()
  const client = connected ?? (await init())
  if (!client || !isCurrent()) throw new Error('cancel_failed')
  // Another call may have sent the request while this one was connecting.
  if ((state as { stopping: boolean }).stopping) return 'already'
  if (!connected && !state.running && state.review.state !== 'collecting') return 'idle'
  state.stopping = true
  try {
    await client.runCancel()
    return 'sent'
  } catch (cause) {
    if (isCurrent()) state.stopping = false
    throw new Error('cancel_failed', { cause })
  }
}
