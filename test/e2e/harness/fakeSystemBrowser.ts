import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { until } from '../../../scripts/lib/app.mjs'

/** Replaces the system's browser, and records the URLs that the application opens. */
export function fakeSystemBrowser() {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-browser-'))
  const log = join(folder, 'opened')
  const broken = join(folder, 'broken')
  const opener = `#!/bin/sh\n[ ! -e ${broken} ] && echo "$1" >> ${log}\n`
  writeFileSync(join(folder, 'xdg-open'), opener, { mode: 0o755 })
  return {
    /** The environment in which the application has to start. */
    env: { PATH: `${folder}:${process.env.PATH}` },
    breakDown: () => writeFileSync(broken, ''),
    repair: () => rmSync(broken),
    /** Waits for the next URL that the application opens. */
    async opened(): Promise<URL> {
      // The file exists a moment before the URL is in it.
      const read = () => (existsSync(log) ? readFileSync(log, 'utf8') : '')
      await until(() => read().includes('\n'), 'an address in the browser')
      const address = read().trim()
      rmSync(log)
      return new URL(address)
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  }
}
