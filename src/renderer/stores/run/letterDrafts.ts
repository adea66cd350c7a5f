import { shallowReactive } from 'vue'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'

export interface Letter<Mode extends string = string> {
  mode: Mode
  /** The user's own text, for the mode "fixed". */
  text: string
}

/**
 * Unsaved cover letters by board or HH account. They are kept when the user leaves the page, until they are saved
 * or the user signs out. Replace an entry to change it.
 */
export const letterDrafts = shallowReactive(new Map<string, Letter>())

// An own letter without a text can't be saved, so there is nothing to lose.
warnBeforeDraftLoss(() =>
  [...letterDrafts.values()].some(({ mode, text }) => mode !== 'fixed' || text.trim()),
)
