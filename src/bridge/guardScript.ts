/**
 * What the script reports to the host: that the page wants to navigate, that the window was hidden or shown, that it has
 * got the focus, or that the page's theme or language may have changed.
 */
export type WindowReport =
  { leave: string } | { hidden: boolean } | { focused: true } | { background: string; language: string }

interface KeyPress {
  keyCode: number
  ctrlKey: boolean
  shiftKey: boolean
  preventDefault(): void
}
interface Departure {
  cancelable: boolean
  downloadRequest: string | null
  destination: { url: string; sameDocument: boolean }
  preventDefault(): void
}
interface PointerEvent {
  target: { closest?(selector: string): { href: string } | null }
  defaultPrevented: boolean
  preventDefault(): void
}
interface Click extends PointerEvent {
  button: number
  ctrlKey: boolean
  shiftKey: boolean
}
interface Drag extends PointerEvent {
  dataTransfer: { types: string[]; dropEffect: string }
}
declare const window: {
  top: unknown
  addEventListener(name: 'keydown', listener: (event: KeyPress) => void, capture: true): void
  addEventListener(name: 'focus', listener: () => void): void
  addEventListener(name: 'contextmenu', listener: (event: PointerEvent) => void): void
  addEventListener(name: 'click' | 'auxclick', listener: (event: Click) => void): void
  addEventListener(name: 'dragover' | 'drop', listener: (event: Drag) => void): void
}
declare const document: {
  body: object | null
  documentElement: { lang: string }
  visibilityState: 'hidden' | 'visible'
  addEventListener(name: 'visibilitychange', listener: () => void): void
}
declare const location: { href: string }
declare const getComputedStyle: (element: object) => { backgroundColor: string }
declare const MutationObserver: new (callback: () => void) => {
  observe(target: object, options: { subtree: true; attributeFilter: string[] }): void
}
declare const getSelection: () => { isCollapsed: boolean } | null
declare const navigation: { addEventListener(name: 'navigate', listener: (event: Departure) => void): void }
/** Provided by the host, in the isolated world only. */
declare const hostReport: (report: string) => void

/**
 * Prevents navigation to other pages and blocks the browser's shortcuts and context menu. It runs in the page's
 * isolated world, as source text.
 */
export function guardScript({ page }: { page: string }): void {
  const isPage = (url: string) => url.split(/[?#]/)[0] === page
  if (window.top !== window || !isPage(location.href)) return
  const report = (message: WindowReport) => hostReport(JSON.stringify(message))

  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.downloadRequest !== null || isPage(url) || !event.cancelable) return
    event.preventDefault()
    report({ leave: url })
  })

  // Help, caret browsing, the task manager, new tab, new window, downloads, history, source, save, open, bookmark,
  // print, and the developer tools.
  const browserCommands = /^(F1|F7|F12|shift\+Escape|ctrl\+(shift\+)?[TNJHUSODP]|ctrl\+shift\+[IC])$/
  window.addEventListener(
    'keydown',
    (event) => {
      // The browser's shortcuts depend on the key code, which is the same for Latin and Russian keyboard layouts.
      const code = event.keyCode
      const isFunctionKey = code >= 112 && code <= 123
      const name = code === 27 ? 'Escape' : isFunctionKey ? `F${code - 111}` : String.fromCharCode(code)
      const key = `${event.ctrlKey ? 'ctrl+' : ''}${event.shiftKey ? 'shift+' : ''}${name}`
      if (browserCommands.test(key)) event.preventDefault()
    },
    true,
  )

  // The browser would open a new window for these clicks, even if only for a moment.
  const openHere = (event: Click) => {
    const opensWindow = event.button === 1 || (event.button === 0 && (event.ctrlKey || event.shiftKey))
    const link = event.target.closest?.('a[href]')
    if (!link || !opensWindow || event.defaultPrevented) return
    event.preventDefault()
    location.href = link.href
  }
  window.addEventListener('click', openHere)
  window.addEventListener('auxclick', openHere)

  // The same for files and links that are dropped where the page doesn't take them.
  const refuseDrop = (event: Drag) => {
    const { types } = event.dataTransfer
    const taker = types.includes('Files') ? 'input[type=file]' : 'input, textarea, [contenteditable]'
    if (event.defaultPrevented || event.target.closest?.(taker)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  window.addEventListener('dragover', refuseDrop)
  window.addEventListener('drop', refuseDrop)

  // The context menu is useful only for text and links.
  window.addEventListener('contextmenu', (event) => {
    const useful = event.target.closest?.('a[href], input, textarea, [contenteditable]')
    if (!useful && getSelection()?.isCollapsed !== false) event.preventDefault()
  })

  document.addEventListener('visibilitychange', () =>
    report({ hidden: document.visibilityState === 'hidden' }),
  )

  window.addEventListener('focus', () => report({ focused: true }))

  // The page sets these attributes whenever it applies a theme or a language.
  new MutationObserver(() => {
    if (!document.body) return
    const { backgroundColor } = getComputedStyle(document.body)
    report({ background: backgroundColor, language: document.documentElement.lang })
  }).observe(document, { subtree: true, attributeFilter: ['data-theme', 'lang'] })
}
