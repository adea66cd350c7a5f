import type { InjectionKey } from 'vue'

/** The role of a list's rows. Undefined in a `radiogroup` or `group`, whose rows need none. */
export const ROW_ROLE: InjectionKey<'listitem' | undefined> = Symbol('row role')
