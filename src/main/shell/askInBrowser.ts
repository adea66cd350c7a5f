import { setTimeout as sleep } from 'node:timers/promises'
import { PageSession } from './PageSession'
import { questionPage } from './questionPage'
import type { Browser } from './startBrowser'
import type { MessageBoxOptions } from './types'

const SIZE = { width: 480, height: 260 }
/** What a question's window opens with. The desktop shows this address as the window's name, so it is short. */
const BLANK_PAGE = 'data:text/html,%20'

/** Whether a new page is one of our questions rather than something that escaped from the window. */
export const isQuestionPage = (url: string) => url === BLANK_PAGE

/** A message box as a small window over the page `parentId`. Closing that window is a way to cancel. */
export async function askInBrowser(
  browser: Browser,
  parentId: string,
  title: string,
  question: MessageBoxOptions,
): Promise<number> {
  const { pipe } = browser
  const targetId = await new Promise<string>((resolve, reject) => {
    const stop = pipe.on('Target.targetCreated', undefined, ({ targetInfo }) => {
      if (!isQuestionPage(targetInfo.url)) return
      stop()
      resolve(targetInfo.targetId)
    })
    browser.openWindow(BLANK_PAGE).catch(reject)
  })
  const session = await PageSession.attach(pipe, targetId)
  const answer = new Promise<number>((resolve) => {
    session.on('Runtime.bindingCalled', ({ payload }) => resolve(Number(payload)))
    pipe.on('Target.targetDestroyed', undefined, (target) => {
      if (target.targetId === targetId) resolve(question.cancelId)
    })
    void browser.ended.then(() => resolve(question.cancelId))
  })
  await session.send('Runtime.enable')
  await session.send('Runtime.addBinding', { name: 'answerQuestion' })
  // Sooner, the window's own first page would take the place of the question.
  while (!(await isLoaded(session))) await sleep(20)
  const page = encodeURIComponent(questionPage(title, question))
  await session.send('Page.navigate', { url: `data:text/html;charset=utf-8,${page}` })
  await centre(browser, targetId, parentId)
  const pressed = await answer
  pipe.send('Target.closeTarget', { targetId }).catch(() => {})
  return pressed
}

async function isLoaded(session: PageSession): Promise<boolean> {
  const { result } = await session.send('Runtime.evaluate', {
    expression: `location.href === ${JSON.stringify(BLANK_PAGE)} && document.readyState === 'complete'`,
  })
  return result.value === true
}

/** A browser that runs already gives each window the size of its last one. */
async function centre({ pipe }: Browser, targetId: string, parentId: string): Promise<void> {
  const [own, parent] = await Promise.all([
    pipe.send('Browser.getWindowForTarget', { targetId }),
    pipe.send('Browser.getWindowForTarget', { targetId: parentId }),
  ])
  const { left = 0, top = 0, width = SIZE.width, height = SIZE.height } = parent.bounds
  await pipe.send('Browser.setWindowBounds', {
    windowId: own.windowId,
    bounds: {
      ...SIZE,
      left: Math.round(left + (width - SIZE.width) / 2),
      top: Math.round(top + (height - SIZE.height) / 2),
    },
  })
}
