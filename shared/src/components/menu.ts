import type { InjectionKey } from 'vue'

/** True within a menu, where a `MenuItem` has the role of a menu item. Elsewhere it is an ordinary button. */
export const IN_MENU: InjectionKey<boolean> = Symbol('in a menu')
