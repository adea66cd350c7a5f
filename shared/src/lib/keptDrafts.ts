import { warnBeforeUnload } from './unloadWarning'

/**
 * What the user had typed and not saved when their session expired, by page. They find it there when they have signed in
 * again; a sign-out clears it, and so does the sign-in of anybody else.
 */
export const keptDrafts = new Map<string, unknown>()

warnBeforeUnload(() => keptDrafts.size > 0)
