import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { WindowOptions } from './types'

/**
 * Stands in the window until the application's page can be loaded; an empty address would open a window with tabs.
 * Like that page it is a file: the browser then goes on in the process that it has just started, instead of starting
 * another one.
 */
export function writeBootPage(folder: string, { title }: WindowOptions): string {
  const file = join(folder, 'boot.html')
  writeFileSync(file, `<!doctype html><title>${title}</title><body style="background:white">`)
  return pathToFileURL(file).href
}
