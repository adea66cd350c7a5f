/*
 * Checks how a lazily loaded component waits, retries, fails and reports, and how the global
 * handlers label uncaught errors. A stubbed `fetch` collects the reports in `reports`, which is
 * emptied before each test. Timing tests move a fake clock; the others return to the real one and
 * wait for the outcome.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type Component, createApp, h } from 'vue'
import { installGlobalErrorHandling } from './errorHandling'
import { lazyComponent, type LazyComponentOptions } from './lazyComponent'

const Block: Component = { props: ['text'], template: '<b>{{ text }}</b>' }

interface Report {
  kind: string
  message: string
}
let reports: Report[] = []

function show(loader: () => Promise<Component>, options?: LazyComponentOptions) {
  const block = lazyComponent(loader, options)
  // Takes the load errors that Vue passes on, so that they don't disturb the test run.
  return mount(() => h('div', h(block, { text: 'готово' })), {
    global: { config: { errorHandler: () => {} } },
  })
}

beforeEach(() => {
  vi.useFakeTimers()
  reports = []
  vi.stubGlobal('fetch', (_url: string, init: RequestInit) => {
    reports.push(JSON.parse(init.body as string) as Report)
    return Promise.resolve(new Response('{}'))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('shows the placeholder only when loading takes a while', async () => {
  // The code arrives after 300 ms and the placeholder is due after 200, so the checks fall at 199,
  // 201 and 301 ms.
  const block = show(() => new Promise((resolve) => setTimeout(() => resolve(Block), 300)))
  await vi.advanceTimersByTimeAsync(199)
  expect(block.find('[role=status]').exists()).toBe(false)
  await vi.advanceTimersByTimeAsync(2)
  expect(block.find('[role=status]').exists()).toBe(true)
  await vi.advanceTimersByTimeAsync(100)
  expect(block.get('b').text()).toBe('готово')
})

// A single failure online is hidden by the second try and not reported. Offline there is no second
// try, so one failure is enough. Two failed tries still make one report.
it.each([
  ['once, online', 1, true, 'готово', []],
  ['twice', 2, true, 'Не удалось загрузить этот блок', ['chunk']],
  ['offline', 1, false, 'Не удалось загрузить этот блок', ['chunk']],
])('fails %s', async (when, failures, online, text, kinds) => {
  vi.useRealTimers()
  // Online again by the time the report is sent.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValueOnce(online)
  // Counts the calls: with one failure the first call rejects and the second delivers the block.
  let attempts = 0
  const block = show(() =>
    ++attempts > failures ? Promise.resolve(Block) : Promise.reject(new Error(`no file: ${when}`)),
  )
  // The text comes first: an empty list of reports would match at once, before the second try had
  // finished.
  await vi.waitFor(() => expect(block.text()).toContain(text))
  await vi.waitFor(() => expect(reports.map(({ kind }) => kind)).toEqual(kinds))
})

it('gives up after half a minute, quietly if it was asked to', async () => {
  // Never settles, so only the timeout can end the loading.
  const never = () => new Promise<never>(() => {})
  const [loud, quiet] = [show(never), show(never, { quiet: true })]
  await vi.advanceTimersByTimeAsync(30_000)
  expect(loud.find('[role=alert]').exists()).toBe(true)
  expect(quiet.text()).toBe('')
})

it('reports what nobody caught, by where it arose', async () => {
  vi.useRealTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  const app = createApp({})
  // Stands in for the window, so that the handlers get only the events sent here.
  const target = new EventTarget()
  const remove = installGlobalErrorHandling(app, target as Window)
  const { errorHandler } = app.config
  // Vue's production builds pass a link with an error code instead of words. Code 0 counts as
  // rendering, code 10 doesn't.
  errorHandler?.(new Error('a'), null, 'render function')
  errorHandler?.(new Error('b'), null, 'https://vuejs.org/error-reference/#runtime-0')
  errorHandler?.(new Error('c'), null, 'https://vuejs.org/error-reference/#runtime-10')
  errorHandler?.(new Error('d'), null, 'native event handler')
  const event = (type: string, fields: object) => target.dispatchEvent(Object.assign(new Event(type), fields))
  event('unhandledrejection', { reason: 'e' })
  // Holds neither an error nor a message, so nothing is reported. The next event has a message,
  // which is used in place of the error.
  event('error', { error: null, message: '' })
  event('error', { error: null, message: 'f' })
  remove()
  // Sent after the handlers were removed, so it must not add a seventh report.
  event('error', { error: new Error('g') })
  await vi.waitFor(() => expect(reports).toHaveLength(6))
  expect(reports.map(({ kind, message }) => `${kind} ${message}`)).toEqual([
    'render Error: a',
    'render Error: b',
    'vue Error: c',
    'vue Error: d',
    'unhandledrejection e',
    'error f',
  ])
})
