/** Adds quotation marks, unless the name contains some. */
export const quoted = (name: string) => (name.includes('«') ? name : `«${name}»`)
