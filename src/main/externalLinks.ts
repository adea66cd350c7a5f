/** For addresses that come from the page or from the server. */
export const WEB_ONLY: readonly string[] = ['http:', 'https:']

/** For links that the user clicks in the window: its contact buttons write mail. */
export const WEB_AND_MAIL: readonly string[] = [...WEB_ONLY, 'mailto:']

/** Parsers drop or rewrite these, so that what is opened would differ from what was checked. */
// eslint-disable-next-line no-control-regex
const MANGLING_CHARS = /[\u0000-\u001f\u007f]/

const PREVIEW_LIMIT = 120

/** Whether an address may leave the application for the system's browser or mail program. */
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

/** Opens an allowed address, and fails for any other: the caller must learn that nothing opened. */
export async function openExternalSafe(url: unknown, { allow, open }: OpenOptions): Promise<void> {
  if (!isAllowedExternalUrl(url, allow)) {
    const preview = String(url).slice(0, PREVIEW_LIMIT)
    throw new Error(`openExternal отклонён (политика ${allow.join(' ')}): ${preview}`)
  }
  await open(url)
}
