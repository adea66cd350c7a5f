/** Whether an address is the window's own page, with any query and fragment. */
export function isOwnRendererUrl(url: string, target: { indexUrl: string }): boolean {
  if (!URL.canParse(url) || !URL.canParse(target.indexUrl)) return false
  const { protocol, host, pathname } = new URL(url)
  return protocol === 'file:' && host === '' && pathname === new URL(target.indexUrl).pathname
}
