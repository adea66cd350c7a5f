import { quietly } from '@shared/utils/quietly'
import { warnBeforeDraftLoss } from './unloadWarning'

/**
 * What the user had typed and not saved when their session expired, by form. They find it there when they have signed in
 * again; a sign-out clears it, and so does the sign-in of anybody else.
 */
export const keptDrafts = new Map<string, unknown>()

warnBeforeDraftLoss(() => keptDrafts.size > 0)

const forgetters = new Set<() => void>()

/**
 * For drafts that live outside components, such as a message to the team: they outlive an expired session by themselves.
 * `forget` is called when their user has signed out, or when somebody else has signed in.
 */
export function onUserGone(forget: () => void): void {
  forgetters.add(forget)
}

export function forgetDrafts(): void {
  keptDrafts.clear()
  // Also what pages have stored that weren't opened since a reload, and so haven't registered their `forget`.
  quietly(() => sessionStorage.clear())
  for (const forget of forgetters) forget()
}
