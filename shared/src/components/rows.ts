import type { InjectionKey } from 'vue'

/** The role that a list gives its rows; none where the rows are the options of a choice. */
export const ROW_ROLE: InjectionKey<'listitem' | undefined> = Symbol('row role')
