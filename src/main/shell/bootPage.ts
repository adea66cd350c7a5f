import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { WindowOptions } from './types'

const FILE = 'boot.html'
/** Colours as the browser reports them. Nothing else from the page may get into the file. */
const COLOR = /rgb\(\d+, \d+, \d+\)/

/**
 * Writes the page that the window shows until the application's page can load, and returns its address. Without an
 * address, the browser would open a window with tabs. It is a file like the application's page, so the browser can
 * keep the process that it has started.
 *
 * Without `background`, the page keeps the colour it was written with before, so a dark theme starts dark.
 */
export function writeBootPage(folder: string, { title }: WindowOptions, background?: string): string {
  const file = join(folder, FILE)
  const color = COLOR.exec(background ?? readBootPage(file))?.[0] ?? 'white'
  writeFileSync(file, `<!doctype html><title>${title}</title><body style="background:${color}">`)
  return pathToFileURL(file).href
}

/**
 * Returns the class of a window that opens with this page. On Wayland the browser makes it from the page's address
 * and ignores `--class`. The desktop finds the application's icon by this class.
 */
export function windowClass(folder: string): string {
  const { pathname } = pathToFileURL(join(folder, FILE))
  return `chrome-_${pathname.replace(/[/:*|]/g, '_')}-Default`
}

function readBootPage(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
