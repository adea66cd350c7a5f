import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsPipe } from './DevToolsPipe'
import { messageBoxPage } from './messageBoxPage'
import { PageSession } from './PageSession'
import type { Browser } from './startBrowser'
import type { MessageBoxOptions } from './types'

const SIZE = { width: 480, height: 260 }
/** The page that a message box opens with. Some desktops show its address as the window's title, so it is short. */
const BLANK_PAGE = 'data:text/html,%20'

/** Whether a new page is a message box of ours. */
export const isMessageBoxPage = (url: string) => url === BLANK_PAGE

export interface MessageBox {
  /** The index of the button that the user clicks. Closing the window counts as cancelling. */
  readonly clicked: Promise<number>
  /** Never rejects: the user may just have closed the window. */
  bringToFront(): Promise<unknown>
}

/** Opens a message box as a small browser window over the page `parentId`. */
export async function openMessageBox(
  browser: Browser,
  parentId: string,
  title: string,
  options: MessageBoxOptions,
): Promise<MessageBox> {
  const { pipe } = browser
  const targetId = await new Promise<string>((resolve, reject) => {
    const stop = pipe.on('Target.targetCreated', undefined, ({ targetInfo }) => {
      if (!isMessageBoxPage(targetInfo.url)) return
      stop()
      resolve(targetInfo.targetId)
    })
    browser.openWindow(BLANK_PAGE).catch(reject)
  })
  const session = await PageSession.attach(pipe, targetId)
  const listeners: (() => void)[] = []
  const clicked = new Promise<number>((resolve) => {
    const cancel = () => resolve(options.cancelId)
    listeners.push(
      session.on('Runtime.bindingCalled', ({ payload }) => resolve(Number(payload))),
      pipe.on('Target.targetDestroyed', undefined, (target) => {
        if (target.targetId === targetId) cancel()
      }),
    )
    keepShown(pipe, session, messageBoxPage(title, options)).catch(cancel)
  }).finally(() => {
    for (const stop of listeners) stop()
    pipe.send('Target.closeTarget', { targetId }).catch(() => {})
  })
  // The user may answer meanwhile.
  centre(browser, session, parentId).catch(() => {})
  return { clicked, bringToFront: () => session.send('Page.bringToFront').catch(() => {}) }
}

/**
 * Shows the page in place of the blank one, to which F5 and "Back" lead, and Escape while the page loads. Rejects when the
 * window has been closed.
 */
async function keepShown(pipe: DevToolsPipe, session: PageSession, page: string): Promise<never> {
  const url = `data:text/html;charset=utf-8,${encodeURIComponent(page)}`
  await session.send('Runtime.enable')
  await session.send('Runtime.addBinding', { name: 'onButtonClick' })
  for (;;) {
    await pipe.send('Target.getTargetInfo', { targetId: session.targetId })
    // Navigating earlier would fail: the window's first page would replace the message box.
    if (await isBlank(session)) await session.send('Page.navigate', { url })
    await sleep(100)
  }
}

async function isBlank(session: PageSession): Promise<boolean> {
  const expression = `location.protocol === 'data:' && document.readyState === 'complete' && !document.querySelector('button')`
  // Fails while one page takes the place of the other.
  const answer = await session.send('Runtime.evaluate', { expression }).catch(() => null)
  return answer?.result.value === true
}

/** A running browser opens each new window in the size of the last one. */
async function centre({ pipe }: Browser, session: PageSession, parentId: string): Promise<void> {
  const [own, parent] = await Promise.all([
    pipe.send('Browser.getWindowForTarget', { targetId: session.targetId }),
    pipe.send('Browser.getWindowForTarget', { targetId: parentId }),
  ])
  const { left = 0, top = 0, width = SIZE.width, height = SIZE.height } = parent.bounds
  const { windowId } = own
  const bounds = {
    ...SIZE,
    left: Math.round(left + (width - SIZE.width) / 2),
    top: Math.round(top + (height - SIZE.height) / 2),
  }
  // On Wayland, a window that has just opened can fall back to its first size. Tiling desktops never accept this one.
  for (let tries = 0; tries < 5; tries++) {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds })
    await sleep(100)
    const now = await pipe.send('Browser.getWindowBounds', { windowId })
    if (now.bounds.width === SIZE.width) break
  }
  // The middle of the parent can be outside the screen.
  const { result } = await session.send('Runtime.evaluate', {
    expression: '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]',
    returnByValue: true,
  })
  const [x, y, screenWidth, screenHeight] = result.value as [number, number, number, number]
  const seen = {
    left: Math.max(x, Math.min(bounds.left, x + screenWidth - SIZE.width)),
    top: Math.max(y, Math.min(bounds.top, y + screenHeight - SIZE.height)),
  }
  if (seen.left === bounds.left && seen.top === bounds.top) return
  await pipe.send('Browser.setWindowBounds', { windowId, bounds: seen })
}
