/*
 * Unpacks a gzipped tar as a stream, without holding the whole archive in memory. One reader hands
 * out 512-byte headers and file contents in turn, so each entry must be consumed to the end of its
 * padding before the next header is read. Files and folders are written at once, while links are
 * collected and made last. On an error, what was already written stays, and the caller removes it.
 */
import { createReadStream } from 'node:fs'
import { mkdir, open, realpath, symlink } from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { createGunzip } from 'node:zlib'

const BLOCK = 512

/** Unpacks a tar.gz (ustar format) into a new folder. Throws if an entry or a link leads out of that folder. */
export async function unpackArchive(archive: string, folder: string): Promise<void> {
  await mkdir(folder)
  const input = new ByteReader(createReadStream(archive).pipe(createGunzip()))
  const links: Link[] = []

  for (;;) {
    const header = await input.read(BLOCK)
    // A block of zeros ends the archive; what follows is not unpacked.
    if (header.every((byte) => byte === 0)) break
    const entry = parseHeader(header)
    const path = join(folder, safePath(entry.name))
    if (entry.type === 'folder') {
      await mkdir(path, { recursive: true })
    } else if (entry.type === 'link') {
      links.push({ path, target: entry.target })
    } else {
      await mkdir(dirname(path), { recursive: true })
      await writeEntry(input, path, entry.size, entry.isExecutable)
    }
  }

  await makeLinks(links, folder)
}

interface Link {
  path: string
  target: string
}

/** Creates all links after the files, so that no file can be written through a link. */
async function makeLinks(links: Link[], folder: string): Promise<void> {
  for (const { path, target } of links) {
    // The separator keeps a link `lib` from matching `lib64/x`. Without this check, a link could
    // be created through an earlier one.
    const isBehindLink = links.some((other) => path.startsWith(other.path + sep))
    if (isBehindLink) throw new Error(`an entry lies behind a link: ${path}`)
    await mkdir(dirname(path), { recursive: true })
    await symlink(target, path)
  }
  const root = await realpath(folder)
  // Checked only when all links exist, since one may lead through another. `realpath` throws for a
  // missing target, so a dangling link fails the archive too.
  for (const { path, target } of links) {
    if (!(await realpath(path)).startsWith(root + sep))
      throw new Error(`a link leaves the archive: ${target}`)
  }
}

async function writeEntry(
  input: ByteReader,
  path: string,
  size: number,
  isExecutable: boolean,
): Promise<void> {
  // `wx` fails if the path exists, so a file name that occurs twice is refused.
  const file = await open(path, 'wx', isExecutable ? 0o755 : 0o644)
  try {
    for (let left = size; left > 0;) {
      const part = await input.readSome(left)
      await file.writeFile(part)
      left -= part.length
    }
  } finally {
    await file.close()
  }
  // Skips the padding: 100,000 bytes fill 160 of the last block, so 352 are skipped. A multiple of
  // 512 gives 0.
  await input.read((BLOCK - (size % BLOCK)) % BLOCK)
}

type Entry =
  | { type: 'file'; name: string; size: number; isExecutable: boolean }
  | { type: 'folder'; name: string }
  | { type: 'link'; name: string; target: string }

function parseHeader(header: Buffer): Entry {
  const text = (start: number, length: number) =>
    header.toString('utf8', start, start + length).replace(/\0.*$/s, '')
  const octal = (start: number, length: number) => parseInt(text(start, length).trim() || '0', 8)

  // The checksum counts its own eight bytes as spaces. They are filled in a copy, as the original
  // is still parsed below.
  const summed = Buffer.from(header).fill(' ', 148, 156)
  if (octal(148, 8) !== summed.reduce((sum, byte) => sum + byte, 0)) throw new Error('the archive is damaged')

  const prefix = text(345, 155)
  const name = prefix ? `${prefix}/${text(0, 100)}` : text(0, 100)
  const type = text(156, 1) || '0'
  if (type === '0') {
    return { type: 'file', name, size: octal(124, 12), isExecutable: (octal(100, 8) & 0o100) !== 0 }
  }
  if (type === '5') return { type: 'folder', name }
  if (type === '2') return { type: 'link', name, target: text(157, 100) }
  throw new Error(`the archive holds something that is no file, folder or link: ${name}`)
}

function safePath(name: string): string {
  const parts = name.split('/')
  // `..` counts only as a whole part, so `a..b` is allowed.
  if (name === '' || name.startsWith('/') || parts.includes('..') || name.includes('\\')) {
    throw new Error(`an entry leaves the archive: ${name}`)
  }
  return name
}

/** Reads a stream in chosen amounts. Throws if it ends too early. */
class ByteReader {
  private readonly chunks: AsyncIterator<Buffer>
  /**
   * Bytes that have arrived but were not handed out yet.
   */
  private rest: Buffer = Buffer.alloc(0)

  constructor(stream: AsyncIterable<Buffer>) {
    this.chunks = stream[Symbol.asyncIterator]()
  }

  /** Reads at least one byte and at most `length`. */
  async readSome(length: number): Promise<Buffer> {
    while (this.rest.length === 0) {
      const next = await this.chunks.next()
      if (next.done) throw new Error('the archive ends too early')
      this.rest = next.value
    }
    const part = this.rest.subarray(0, length)
    this.rest = this.rest.subarray(length)
    return part
  }

  /**
   * Reads exactly `length` bytes: with 300 left over, 512 is made of those and 212 from later
   * chunks. For 0 it returns an empty buffer without waiting for the stream.
   */
  async read(length: number): Promise<Buffer> {
    const parts: Buffer[] = []
    for (let left = length; left > 0;) {
      const part = await this.readSome(left)
      parts.push(part)
      left -= part.length
    }
    return Buffer.concat(parts)
  }
}
