/*
 * Checks that the news dialog and the feedback form work by keyboard, even when the first attempt
 * to send fails, and that the feedback button stays clear of the page's content. The first test
 * plays one continuous session, where many key presses rely on the focus that the step before has
 * left. What the service received is then read back through its control routes.
 */
import { expect, it } from 'vitest'
import { openApp } from './harness/openApp'

interface Sent {
  path: string
  body: { request_id: string; screenshot?: string }
}

/** Copies a picture of random points to the clipboard. It has about three bytes per point. */
const COPY_PICTURE = `(async () => {
  const canvas = new OffscreenCanvas(1800, 1160)
  const context = canvas.getContext('2d')
  const points = context.createImageData(canvas.width, canvas.height)
  for (let i = 0; i < points.data.length; i += 65536) crypto.getRandomValues(points.data.subarray(i, i + 65536))
  for (let i = 3; i < points.data.length; i += 4) points.data[i] = 255
  context.putImageData(points, 0, 0)
  const blob = await canvas.convertToBlob({ type: 'image/png' })
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': blob })])
  return blob.size
})()`

it(
  'news once; then a message with a large screenshot that only arrives at the second try, by keyboard alone',
  { timeout: 60_000 },
  async () => {
    const app = await openApp({ seenRelease: null })
    const { page } = app
    const { keyboard } = page

    await page.getByRole('dialog', { name: 'Что нового' }).waitFor()
    await keyboard.press('Escape')
    await page.reload()
    const button = page.getByRole('button', { name: 'Обратная связь' })
    await button.focus()
    // Escape has marked the news as read, so it stays away after the reload.
    expect(await page.getByRole('dialog').count()).toBe(0)

    await keyboard.press('Enter')
    await keyboard.type('Не открывается воронка')
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
    // 1800 × 1160 points at three bytes each are 6,264,000 bytes, since random points hardly
    // compress.
    expect(await page.evaluate(COPY_PICTURE)).toBeGreaterThan(6_000_000)
    await keyboard.press('Control+V')
    await page.getByText('Скриншот приложен').waitFor()

    await app.service.control('/faults', { path: '/api/feedback', status: 503, times: 1 })
    const send = page.getByRole('button', { name: 'Отправить' })
    await send.press('Enter')
    await page.getByRole('alert').waitFor()
    await keyboard.press('Escape')
    expect(await button.evaluate((element) => element === document.activeElement)).toBe(true)
    // Opens the form again. Nothing is typed or pasted anew, so the message and the picture must
    // have survived the closing.
    await keyboard.press('Enter')
    await send.press('Enter')
    await page.getByText('Спасибо! Передал команде.').waitFor()

    const { requests } = (await app.service.control('/requests?path=/api/feedback')) as { requests: Sent[] }
    // Both attempts carry the same `request_id`, and the service ends up with one message.
    expect(new Set(requests.map(({ body }) => body.request_id)).size).toBe(1)
    expect(requests).toHaveLength(2)
    const { feedback } = (await app.service.control('/feedback')) as { feedback: Record<string, string>[] }
    expect(feedback).toMatchObject([{ source: 'desktop_widget', message: 'Не открывается воронка' }])
    const picture = await page.evaluate(async (url) => {
      const image = new Image()
      image.src = url
      await image.decode()
      return `${url.slice(5, 15)} ${image.width}×${image.height}`
    }, feedback[0]!.screenshot!)
    // The width is reduced to 1600 and the height follows: 1160 × 1600 / 1800 ≈ 1031. `slice(5,
    // 15)` takes the type after `data:`.
    expect(picture).toBe('image/jpeg 1600×1031')
  },
)

it('the feedback button covers nothing of a long page, however wide the window', async () => {
  const { page } = await openApp({ route: '/account/ai' })
  const button = page.getByRole('button', { name: 'Обратная связь' })
  const row = page.getByRole('link', { name: 'Ответы за день' })
  for (const width of [800, 1280, 1900]) {
    await page.setViewportSize({ width, height: 700 })
    const { x, width: wide } = (await row.boundingBox())!
    // The button has to start where the row ends, with 1 px allowed for rounding. A row from 200
    // to 700 needs the button at 699 or beyond.
    expect((await button.boundingBox())!.x, `${width} px`).toBeGreaterThanOrEqual(x + wide - 1)
  }
})
