import { readFile, realpath } from 'node:fs/promises'
import { dirname, extname, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

interface PageFile {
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

/** Allows scripts and forms, but no new windows. */
const PAGE_POLICY = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

/** Reads a file for the page. Throws if the file is outside the folder of `indexFile`; links are resolved first. */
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
