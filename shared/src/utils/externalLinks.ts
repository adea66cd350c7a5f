/** A scheme as the URL parser writes it: lower case, with its colon. */
export type Schemes = readonly string[]

/** Links mostly come from data, and nothing from there may start a mail client or another handler. */
export const WEB_ONLY: Schemes = ['http:', 'https:']

/**
 * Why a text may be no link, in a word that is safe to log; nothing when it may.
 * What is tested must be what is opened, so texts that the URL parser would mend are refused.
 */
export function externalUrlRejectionReason(url: unknown, allow: Schemes = WEB_ONLY): string | undefined {
  if (typeof url !== 'string' || url.trim() === '') return 'empty'
  if ([...url].some((char) => char < ' ' || char === '\u007F')) return 'control_chars'
  if (url !== url.trim()) return 'untrimmed'
  if (!URL.canParse(url)) return 'unparsable'
  const { protocol, username, password, host } = new URL(url)
  if (!allow.includes(protocol)) return `scheme:${protocol}`
  if (username || password) return 'credentials'
  if (protocol !== 'mailto:' && !host) return 'no_host'
  return undefined
}

export function isAllowedExternalUrl(url: unknown, allow: Schemes = WEB_ONLY): url is string {
  return externalUrlRejectionReason(url, allow) === undefined
}

/** The text itself when it may be a link: bind it to `href`, and show plain text when there is none. */
export function safeExternalUrl(url: unknown, allow: Schemes = WEB_ONLY): string | undefined {
  return isAllowedExternalUrl(url, allow) ? url : undefined
}

/** Opens an allowed address outside the window and tells whether it did. */
export function openExternalUrl(url: unknown, allow: Schemes = WEB_ONLY): boolean {
  if (!isAllowedExternalUrl(url, allow)) {
    const reason = externalUrlRejectionReason(url, allow)
    console.warn(`[security] внешняя ссылка отклонена (${reason}), политика ${allow.join(' ')}`)
    return false
  }
  window.open(url, '_blank', 'noopener,noreferrer')
  return true
}

/** For buttons that open a link. */
export const openLink = openExternalUrl

/** For the click on a real link: an allowed one opens by itself, any other is stopped and logged. */
export function handleLinkClick(event: Event, url: unknown, allow: Schemes = WEB_ONLY): void {
  if (isAllowedExternalUrl(url, allow)) return
  event.preventDefault()
  openExternalUrl(url, allow)
}

/**
 * Whether the window reloads against its user's will; the prompts of pages with unsaved work then keep quiet.
 * Nothing in the desktop window does that.
 */
export function isForcedReload(): boolean {
  return false
}
