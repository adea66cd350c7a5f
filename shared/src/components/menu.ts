import type { InjectionKey } from 'vue'

/** Set for the items of a menu, which have roles of their own. Elsewhere a `MenuItem` is a plain button. */
export const IN_MENU: InjectionKey<boolean> = Symbol('in a menu')
