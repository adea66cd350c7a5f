/** The bridge must be there before the page's first script. */
export const early = Object.keys(globalThis.desktop ?? {})
