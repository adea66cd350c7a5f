import { randomUUID } from 'node:crypto'
import { PageSession } from './PageSession'
import { questionSource } from './questionScript'
import type { Browser } from './startBrowser'
import type { MessageBoxOptions } from './types'

const SIZE = { width: 480, height: 260 }
const QUESTION_PAGE = 'data:text/html;charset=utf-8,'

/** Whether a page is one of our questions rather than something that escaped from the window. */
export const isQuestionPage = (url: string) => url.startsWith(QUESTION_PAGE)

/** A message box as a small window of the running browser. Closing that window is a way to cancel. */
export async function askInBrowser(
  browser: Browser,
  title: string,
  options: MessageBoxOptions,
): Promise<number> {
  const { pipe } = browser
  const mark = randomUUID()
  const found = new Promise<string>((resolve) => {
    const stop = pipe.on('Target.targetCreated', undefined, ({ targetInfo }) => {
      if (!targetInfo.url.endsWith(mark)) return
      stop()
      resolve(targetInfo.targetId)
    })
  })
  await browser.openWindow(
    `${QUESTION_PAGE}${encodeURIComponent(`<!doctype html><title>${title}</title>`)}#${mark}`,
    SIZE,
  )
  const targetId = await found
  const session = await PageSession.attach(pipe, targetId)
  try {
    const { result } = await session.send('Runtime.evaluate', {
      expression: questionSource(options),
      awaitPromise: true,
      returnByValue: true,
    })
    await pipe.send('Target.closeTarget', { targetId })
    return Number(result.value)
  } catch {
    return options.cancelId
  }
}
