/** Schemes allowed for addresses that the page or the server sends. */
export const WEB_ONLY: readonly string[] = ['http:', 'https:']

/** Schemes allowed for links that the user clicks. The contact buttons are mail links. */
export const WEB_AND_MAIL: readonly string[] = [...WEB_ONLY, 'mailto:']

/** URL parsers remove or rewrite these characters: the opened address would differ from the checked one. */
// eslint-disable-next-line no-control-regex
const MANGLING_CHARS = /[\u0000-\u001f\u007f]/

const PREVIEW_LIMIT = 120

/** Whether an address may be opened in the system's browser or mail program. */
export function isAllowedExternalUrl(url: unknown, allow: readonly string[]): url is string {
  if (typeof url !== 'string' || url === '') return false
  if (MANGLING_CHARS.test(url) || url !== url.trim() || !URL.canParse(url)) return false
  const { protocol, username, password, hostname } = new URL(url)
  return (
    allow.includes(protocol) &&
    username === '' &&
    password === '' &&
    (hostname !== '' || protocol === 'mailto:')
  )
}

interface OpenOptions {
  allow: readonly string[]
  open: (url: string) => Promise<void>
}

/** Opens an allowed address and throws for any other, so the caller knows that nothing was opened. */
export async function openExternalSafe(url: unknown, { allow, open }: OpenOptions): Promise<void> {
  if (!isAllowedExternalUrl(url, allow)) {
    const preview = String(url).slice(0, PREVIEW_LIMIT)
    throw new Error(`openExternal отклонён (политика ${allow.join(' ')}): ${preview}`)
  }
  await open(url)
}
