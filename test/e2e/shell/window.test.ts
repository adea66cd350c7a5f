/*
 * Drives a shell window from outside and checks what its page may do and what the host hears of
 * it. Most tests share one host, one page and one temporary copy of the page folder, so they run
 * in order and each has to leave the page usable for the next. Commands go through `host.call`,
 * scripts through Playwright's `page.evaluate`, and the effects come back as events or as values
 * read from the page. Tests that need other conditions start a host of their own or change the
 * copied files.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { CALL_CHANNELS, PUSH_CHANNELS } from '../../../src/bridge/channels'
import { chooseNextFile } from '../harness/chooseNextFile'
import { FakeHost, PAGE_FOLDER, until } from './startShell'

/**
 * The closing tag in the message must appear as plain text, not end a script. The answer is the
 * index of a button: 0 stays, 1 closes.
 */
const QUESTION = {
  type: 'warning',
  message: 'Закрыть </script> окно?',
  buttons: ['Остаться', 'Закрыть'],
  defaultId: 0,
  cancelId: 0,
}

let folder: string
let host: FakeHost
let page: Page

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zelvora-page-'))
  // A path that must be escaped in URLs.
  const pageFolder = join(folder, 'Моя папка')
  // A copy, because a later test deletes its `index.html`.
  cpSync(PAGE_FOLDER, pageFolder, { recursive: true })
  writeFileSync(join(folder, 'secret.txt'), 'secret')
  // The link lies inside the page's folder but its target outside, so a check of the path alone
  // would let it through.
  symlinkSync(join(folder, 'secret.txt'), join(pageFolder, 'link.txt'))
  host = await FakeHost.start()
  // `setToken` now returns its arguments, or throws on "refuse". `getToken` gets no handler, which
  // one of the cases below relies on.
  await host.call('echo', CALL_CHANNELS.setToken)
  await host.call('openWindow', join(pageFolder, 'index.html'))
  page = await host.page()
})

afterAll(async () => {
  await host.stop()
  rmSync(folder, { recursive: true })
})

beforeEach(() => {
  // Makes counts and `heard` refer to the current test. Emptying the array in place is needed
  // because `host.events` is read-only as a property.
  host.events.length = 0
})

/** Waits until an expression is true in the page, which may still be loading. */
const holds = (expression: string) => until(() => page.evaluate(expression).catch(() => false))
/**
 * `page.js` sets `early` after its import has run, so the bridge's names have been recorded by
 * then.
 */
const loaded = () => holds('Boolean(globalThis.early)')

it('contacts nobody by itself', async () => {
  const log = join(folder, 'requests.json')
  // A host of its own, since the log has to be requested at the browser's start.
  const other = await FakeHost.start({ env: { ZELVORA_BROWSER_ARGS: `--log-net-log=${log}` } })
  await other.call('openWindow', join(PAGE_FOLDER, 'index.html'))
  await other.heard('ready-to-show')
  // The browser's own requests would follow within half a second.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  // The log is read only after the browser has ended and can write no more.
  await other.stop()
  const hosts = [...readFileSync(log, 'utf8').matchAll(/"url":"https?:\/\/([^/]+)/g)].map(([, host]) => host)
  // The closed port to which its switches lead all such requests.
  expect(new Set(hosts)).toEqual(new Set(['127.0.0.1:1']))
})

describe('the bridge', () => {
  it('is complete before the first script of the page, and again after a reload', async () => {
    const methods = [...Object.keys(CALL_CHANNELS), ...Object.keys(PUSH_CHANNELS)].sort()
    await loaded()
    expect(await page.evaluate('early.sort()')).toEqual(methods)
    await page.reload()
    await loaded()
    expect(await page.evaluate('early.sort()')).toEqual(methods)
    expect(await page.evaluate('desktop.setToken("after")')).toEqual({ args: ['after'] })
  })

  it.each([
    ['an argument left out', 'desktop.setToken("jwt", undefined)', { args: ['jwt'] }],
    ['null, which is no argument left out', 'desktop.setToken("jwt", null)', { args: ['jwt', null] }],
    ['the message of a refusal', 'desktop.setToken("refuse").catch(String)', 'Error: Отказано'],
    [
      'a channel without a handler',
      'desktop.getToken().catch(String)',
      'Error: There is no handler for desktop:token-get',
    ],
  ])('carries %s', async (_, call, answer) => {
    expect(await page.evaluate(call)).toEqual(answer)
  })

  it('brings pushes to each subscriber until it leaves', async () => {
    // The outer braces make this a block, whose constants don't stay behind in the page.
    await page.evaluate(`{
      globalThis.heard = []
      globalThis.leave = desktop.onUpdateStatus(({ revision }) => heard.push('a' + revision))
      desktop.onUpdateStatus(({ revision }) => heard.push('b' + revision))
    }`)
    await host.call('window.send', PUSH_CHANNELS.onUpdateStatus, { phase: 'idle', revision: 1 })
    await holds('heard.length === 2')
    await page.evaluate('leave()')
    await host.call('window.send', PUSH_CHANNELS.onUpdateStatus, { phase: 'idle', revision: 2 })
    // The first subscriber comes before the second, so once "b2" is there, an "a2" would be there
    // too.
    await holds('heard.includes("b2")')
    expect(await page.evaluate('heard')).toEqual(['a1', 'b1', 'b2'])
  })

  it('survives a page that gets hold of its port', async () => {
    // From here on, each message to the host is preceded by five broken ones: bad JSON, values
    // without the expected fields, a channel named like a built-in property, and an object instead
    // of a string.
    await page.evaluate(`{
      const { postMessage } = MessagePort.prototype
      MessagePort.prototype.postMessage = function (message) {
        for (const junk of ['no JSON', 'null', '{}', '{"id":1,"channel":"__proto__"}', { id: 1 }]) {
          postMessage.call(this, junk)
        }
        postMessage.call(this, message)
      }
    }`)
    expect(await page.evaluate('desktop.setToken("still here")')).toEqual({ args: ['still here'] })
    // Brings back the untouched `postMessage` for the tests that follow.
    await page.reload()
  })

  it('is absent in a frame, and offers the page no other way to the host', async () => {
    // The last expression of the block is its value, so the array reaches the test.
    const found = await page.evaluate(`{
      const frame = document.body.appendChild(document.createElement('iframe'))
      ;[typeof frame.contentWindow.desktop, typeof hostCall, typeof hostReport, Object.isFrozen(desktop)]
    }`)
    expect(found).toEqual(['undefined', 'undefined', 'undefined', true])
  })
})

describe('the page', () => {
  it.each([
    ['its own files', './assets/lazy.js', true],
    ['a file beside its folder', '../secret.txt', false],
    ['a link that leads out of its folder', './link.txt', false],
    ['a system file', 'file:///etc/passwd', false],
  ])('reads %s: %s', async (_, url, isAllowed) => {
    const read = page.evaluate((url) => fetch(url).then((answer) => answer.ok), url)
    // A fetch that fails counts as refused, just like an answer that isn't ok.
    expect(await read.catch(() => false)).toBe(isAllowed)
  })

  it.each([
    ['a link', '#site', [], 'will-navigate', 'https://zelvora.example/help'],
    ['a mail link', '#mail', [], 'will-navigate', 'mailto:help@zelvora.example'],
    ['a link to another file', '#file', [], 'will-navigate', 'secret.txt'],
    ['a link with a target', '#tab', [], 'window-open', 'https://zelvora.example/tab'],
    ['a click with Ctrl', '#site', ['Control'], 'will-navigate', 'https://zelvora.example/help'],
  ] as const)('stays at %s and tells the host', async (_, link, modifiers, event, url) => {
    const before = page.url()
    await page.click(link, { modifiers: [...modifiers] })
    expect(String(await host.heard(event))).toContain(url)
    // Waits instead of checking once, as a window opened by the click may take a moment to go.
    await until(() => host.pages().length === 1)
    expect(page.url()).toBe(before)
  })

  it('stays when a script opens or goes to a foreign address', async () => {
    const before = page.url()
    // `void` keeps the return value of `open` out of the answer to `evaluate`.
    await page.evaluate('void open("https://a.example/")')
    expect(await host.heard('window-open')).toEqual(['https://a.example/'])
    await page.evaluate('void (location.href = "https://b.example/")')
    expect(await host.heard('will-navigate')).toEqual(['https://b.example/'])
    expect(page.url()).toBe(before)
  })

  it('moves within itself without asking', async () => {
    await page.click('#own')
    expect(page.url()).toMatch(/index\.html#\/part$/)
    // Only the part after # changes, and the host is told of no navigation.
    expect(host.events).toEqual([])
  })

  it('will open in the colour that the page has now', async () => {
    await page.evaluate(
      "document.body.style.background = 'rgb(1, 2, 3)'; document.documentElement.dataset.theme = 'dark'",
    )
    // Waits for the shell to write the page's present colour into the start page in its user data
    // folder.
    await until(() =>
      readFileSync(join(host.userData, 'chromium', 'boot.html'), 'utf8').includes('rgb(1, 2, 3)'),
    )
  })
})

describe('unsaved work', () => {
  beforeEach(async () => {
    // Answers stay set in the host, so the `true` of one test must be undone before the next.
    await host.call('answer', 'unload-refused', false)
    await page.evaluate('void (onbeforeunload = (event) => event.preventDefault())')
    // A page may object only once its user has touched it.
    await page.click('#own')
  })

  it('keeps the page when its user stays, and gives it up when not', async () => {
    await page.evaluate('globalThis.draft = "text"')
    // In this order: a page that is told to close at once after it has refused to leave never closes any more. Before a
    // reload, the shell waits for the page to respond.
    for (const [times, leave] of ['quit', 'window.reload'].entries()) {
      await host.call(leave)
      // `times` starts at 0: the quit waits for the first refusal, the reload for the second.
      await host.heard('unload-refused', times + 1)
    }
    expect(await page.evaluate('draft')).toBe('text')
    // The refusal stopped the quit before it got as far as `will-quit`.
    expect(host.count('will-quit')).toBe(0)

    await host.call('answer', 'unload-refused', true)
    await host.call('window.reload')
    // `early` shows that a page has loaded, and the missing `draft` that it is a new one.
    await holds('Boolean(globalThis.early && !globalThis.draft)')
    expect(host.count('closed')).toBe(0)
  })

  it('is asked about by a page that is busy for a while', async () => {
    // Not awaited: the quit has to arrive while the loop still blocks the page for 4 seconds.
    void page.evaluate('{ const end = Date.now() + 4000; while (Date.now() < end); }')
    await host.call('quit')
    await host.heard('unload-refused')
    // The page still runs scripts after the refusal, so being busy didn't cost the user the page.
    expect(await page.evaluate('globalThis.draft = "text"')).toBe('text')
  })
})

describe('a page in trouble', () => {
  it('reports its crash and works again after a reload', async () => {
    // The navigation can't finish in a page that crashes, so its rejection is expected.
    page.goto('chrome://crash').catch(() => {})
    expect(await host.heard('render-process-gone')).toEqual([
      { reason: 'crashed', exitCode: expect.any(Number) },
    ])
    await host.call('window.reload')
    // Playwright can't use a page any more after it has crashed.
    page = await host.page()
    await loaded()
    expect(await page.evaluate('desktop.setToken("again")')).toEqual({ args: ['again'] })
  })

  it('reloads out of an endless loop', async () => {
    // The timer lets `evaluate` return before the loop begins. Without it, this line would wait
    // forever.
    await page.evaluate('void setTimeout(() => { for (;;); })')
    await host.call('window.reload')
    await loaded()
  })

  it('reports a page that cannot be loaded', async () => {
    rmSync(join(folder, 'Моя папка', 'index.html'))
    await expect(host.call('window.load')).rejects.toThrow('did not load')
    expect(await host.heard('did-fail-load')).toEqual([-10, 'ERR_ACCESS_DENIED', expect.any(String), true])
    // Puts the deleted file back, so that the same window can load again.
    cpSync(PAGE_FOLDER, join(folder, 'Моя папка'), { recursive: true })
    await host.call('window.load')
    await loaded()
  })
})

describe('dialogs without a desktop', () => {
  it('asks in a window of the browser', async () => {
    const answer = host.call('ask', QUESTION)
    // The shared page and the question make two.
    await until(() => host.pages().length === 2)
    const question = host.pages().find((each) => each !== page)
    await question?.getByRole('heading', { name: QUESTION.message }).waitFor()
    // Its window may close before Playwright learns of the click.
    question
      ?.getByRole('button', { name: 'Закрыть' })
      .click()
      .catch(() => {})
    // The index of "Закрыть" in `QUESTION.buttons`.
    expect(await answer).toBe(1)
  })

  it('picks a file in the page', async () => {
    const file = join(folder, 'secret.txt')
    // Must come before `pick`, which doesn't return until a file has been chosen.
    await chooseNextFile(page, file)
    expect(await host.call('pick', { title: 'Файл', filterName: 'Резюме', extensions: ['txt'] })).toBe(file)
  })
})
