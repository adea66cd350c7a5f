import { SidecarRequestError } from './SidecarTransport'

/** The store may need this long to notice that the sidecar is restarting. */
export const DISCONNECT_NOTICE_MS = 1000

/**
 * Sends a change to the sidecar. If the answer is lost, `isDone` finds out whether the change was made all the same. It
 * should connect anew, because the sidecar may have been restarted. Rejects when the change was refused or not made.
 */
export async function carryOut(send: () => Promise<unknown>, isDone: () => Promise<boolean>): Promise<void> {
  try {
    await send()
  } catch (error) {
    if (error instanceof SidecarRequestError) throw error
    const again = () =>
      new Promise((resolve) => setTimeout(resolve, DISCONNECT_NOTICE_MS)).then(isDone).catch(() => false)
    if (!(await isDone().catch(again))) throw error
  }
}
