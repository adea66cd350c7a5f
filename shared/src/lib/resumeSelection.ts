/** A stored choice of resume. Null: none, and the server applies with the account's first one. */
export const normalizeSelectedResume = (url: string | null | undefined): string | null => url?.trim() || null

/** The part of a resume's address that names it: hosts and queries differ between answers. */
export function resumeId(url: string): string {
  return /\/resume\/([^/?#]*)/.exec(url)?.[1] ?? url
}
