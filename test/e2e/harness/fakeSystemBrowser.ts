import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { until } from '../../../scripts/lib/app.mjs'

/** Stands in for the system's browser: notes what the application opens, and can be out of order. */
export function fakeSystemBrowser() {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-browser-'))
  const log = join(folder, 'opened')
  const broken = join(folder, 'broken')
  const opener = `#!/bin/sh\n[ ! -e ${broken} ] && echo "$1" >> ${log}\n`
  writeFileSync(join(folder, 'xdg-open'), opener, { mode: 0o755 })
  return {
    /** For the application's start. */
    env: { PATH: `${folder}:${process.env.PATH}` },
    breakDown: () => writeFileSync(broken, ''),
    repair: () => rmSync(broken),
    /** The next address that the application opens. */
    async opened(): Promise<URL> {
      // The file is there a moment before the address in it.
      const read = () => (existsSync(log) ? readFileSync(log, 'utf8') : '')
      await until(() => read().includes('\n'), 'an address in the browser')
      const address = read().trim()
      rmSync(log)
      return new URL(address)
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  }
}
