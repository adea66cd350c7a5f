import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { WindowOptions } from './types'

/**
 * Writes the page that the window shows until the application's page can load, and returns its address. Without an
 * address, the browser would open a window with tabs. It is a file like the application's page, so the browser can
 * keep the process that it has started.
 */
export function writeBootPage(folder: string, { title }: WindowOptions): string {
  const file = join(folder, 'boot.html')
  writeFileSync(file, `<!doctype html><title>${title}</title><body style="background:white">`)
  return pathToFileURL(file).href
}
