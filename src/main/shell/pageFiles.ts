import { readFile, realpath } from 'node:fs/promises'
import { dirname, extname, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

export interface PageFile {
  headers: { name: string; value: string }[]
  body: Buffer
}

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** Lets the page run its scripts and forms, but open no window and leave no frame. */
const PAGE_POLICY = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

/**
 * Reads what the page asks for. Fails for every file whose real path lies outside the folder of `indexFile`, through
 * a link or otherwise.
 */
export async function readPageFile(url: string, indexFile: string): Promise<PageFile> {
  const folder = await realpath(dirname(indexFile))
  const file = await realpath(fileURLToPath(url.replace(/[?#].*$/s, '')))
  if (!file.startsWith(folder + sep)) throw new Error(`The page may not read ${file}`)
  const headers = [
    { name: 'Content-Type', value: TYPES[extname(file)] ?? 'application/octet-stream' },
    { name: 'X-Content-Type-Options', value: 'nosniff' },
    { name: 'Access-Control-Allow-Origin', value: 'null' },
  ]
  if (extname(file) === '.html') headers.push({ name: 'Content-Security-Policy', value: PAGE_POLICY })
  return { headers, body: await readFile(file) }
}
