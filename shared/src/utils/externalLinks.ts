/** Schemes in the form of `URL.protocol`: lower case, with a colon. */
type Schemes = readonly string[]

/** The default. Links in data must not open a mail client or another program. */
export const WEB_ONLY: Schemes = ['http:', 'https:']

/**
 * Returns why an address must not be opened, as a word that is safe to log, or undefined if it may be opened. Texts that
 * the URL parser would correct are refused, so that exactly the checked address is opened.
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

/** Returns the address if it may be opened, for `href`. Without one, show plain text. */
export function safeExternalUrl(url: unknown, allow: Schemes = WEB_ONLY): string | undefined {
  return isAllowedExternalUrl(url, allow) ? url : undefined
}

/** Opens an address outside the window. Returns false if it isn't allowed. */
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

/** For clicks on an `<a>`: stops and logs an address that isn't allowed. The browser opens the others. */
export function handleLinkClick(event: Event, url: unknown, allow: Schemes = WEB_ONLY): void {
  if (isAllowedExternalUrl(url, allow)) return
  event.preventDefault()
  openExternalUrl(url, allow)
}

/**
 * Whether the window is being reloaded without the user's doing, so that nobody is asked about unsaved work. That never
 * happens in the desktop application.
 */
export function isForcedReload(): boolean {
  return false
}
