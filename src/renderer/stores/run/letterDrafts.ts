import { shallowReactive } from 'vue'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

export interface Letter<Mode extends string = string> {
  mode: Mode
  /** The user's own letter; it goes with the mode "fixed". */
  text: string
}

/**
 * Cover letters that were edited and not saved, by board or HH account. They outlive the page on which they are
 * written, until they are saved or the user signs out. Replace an entry at every change, don't edit it.
 */
export const letterDrafts = shallowReactive(new Map<string, Letter>())

warnBeforeUnload(() => letterDrafts.size > 0)
