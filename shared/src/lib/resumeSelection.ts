/** Reads the chosen resume. Null means that the server uses the account's first one. */
export const normalizeSelectedResume = (url: string | null | undefined): string | null => url?.trim() || null

/** Returns the id in a resume's address. Compare ids, because host and query may differ. */
export function resumeId(url: string): string {
  return /\/resume\/([^/?#]*)/.exec(url)?.[1] ?? url
}
