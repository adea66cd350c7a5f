/*
 * Passes one full environment to `readSwitches` as a development build and as an installed copy,
 * and compares the whole results. `toEqual` ignores keys that are undefined, so `starter` needs no
 * mention.
 */
import { expect, it } from 'vitest'
import { readSwitches } from './switches'

/**
 * The first browser argument has a space inside its value; only the space before `--mute-audio`
 * splits, which gives two arguments.
 */
const ENV = {
  ZELVORA_BROWSER: '/opt/chromium',
  ZELVORA_USER_DATA: '/tmp/data',
  ZELVORA_HEADLESS: '1',
  ZELVORA_DEBUG_PORT: '1',
  ZELVORA_BROWSER_ARGS: '--host-resolver-rules=MAP 127.0.0.1:1 127.0.0.1:2 --mute-audio',
}

it('takes all switches in a development build', () => {
  expect(readSwitches(ENV, false)).toEqual({
    browser: '/opt/chromium',
    userData: '/tmp/data',
    headless: true,
    debugPort: true,
    browserArgs: ['--host-resolver-rules=MAP 127.0.0.1:1 127.0.0.1:2', '--mute-audio'],
  })
  expect(readSwitches({}, false)).toEqual({ headless: false, debugPort: false, browserArgs: [] })
})

it('takes none but the browser in an installed copy', () => {
  expect(readSwitches(ENV, true)).toEqual({
    browser: '/opt/chromium',
    headless: false,
    debugPort: false,
    browserArgs: [],
  })
})
