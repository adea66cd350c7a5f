import { waitAtMost } from '@shared/utils/waitAtMost'
import { isAnswerLost } from './isAnswerLost'

const READ_BACK_MS = 10_000

/**
 * Sends a change to the service. If its answer is lost, `isHeld` finds out whether the change was made all the same.
 * Rejects when the change was refused or not made. For settings, use `saveSettings`.
 */
export async function changeOnServer(
  send: () => Promise<unknown>,
  isHeld: () => Promise<boolean>,
): Promise<void> {
  try {
    await send()
  } catch (failure) {
    let held = false
    if (isAnswerLost(failure)) {
      await waitAtMost(
        READ_BACK_MS,
        isHeld().then((answer) => (held = answer)),
      )
    }
    if (!held) throw failure
  }
}
