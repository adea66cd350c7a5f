import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, relative } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { temporaryFolder } from '../../testing/temporaryFolder'
import { createUpdateClient } from './createUpdateClient'
import { findInstallation } from './installation'

/** Makes an archive of a release, as the package script does; `spoil` adds to its folder or to tar's arguments. */
function makeArchive(version: string, spoil?: (folder: string) => string[] | void): Buffer {
  const workspace = temporaryFolder()
  const name = `zelvora-${version}`
  const folder = join(workspace, name)
  mkdirSync(join(folder, 'sidecar'), { recursive: true })
  writeFileSync(join(folder, 'release.json'), JSON.stringify({ version, feedUrl: 'https://feed.example/' }))
  // 100,000 bytes are no multiple of tar's 512, so unpacking has to skip padding after this file.
  // The executable bit must survive as well.
  writeFileSync(join(folder, 'sidecar', 'zelvora-sidecar'), Buffer.alloc(100_000, 'x'), { mode: 0o755 })
  symlinkSync('sidecar/zelvora-sidecar', join(folder, 'link'))
  const more = spoil?.(folder) ?? []
  return execFileSync('tar', ['--format=ustar', '-czf', '-', '-C', workspace, ...more, name])
}

/** An installed copy of version 1.0.9, whose feed offers `archive` with the given changes. */
async function setUp({ archive, feed }: { archive: Buffer; feed?: object }) {
  const served = { archive, requests: [] as string[] }
  const server = createServer((request, response) => {
    served.requests.push(request.url ?? '')
    const sha512 = createHash('sha512').update(archive).digest('hex')
    // `feed` comes last, so its fields replace the true ones: `{ size: 10 }` announces 10 bytes
    // while the whole archive is still served.
    const offer = { version: '1.0.10', url: 'archive.tar.gz', size: archive.length, sha512, ...feed }
    response.end(request.url === '/updates.json' ? JSON.stringify(offer) : served.archive)
  }).listen(0, '127.0.0.1')
  // The port is picked by the system and known only once the server listens; before that,
  // `address()` is null.
  await vi.waitFor(() => expect(server.listening).toBe(true))
  onTestFinished(() => void server.close())

  const root = temporaryFolder()
  const appDir = join(root, 'versions', '1.0.9')
  mkdirSync(appDir, { recursive: true })
  // Staging resolves this link to decide which versions to keep, and would fail without it.
  symlinkSync('versions/1.0.9', join(root, 'current'))
  // Plain HTTP is accepted for exactly this host; `localhost` would be refused.
  const feedUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/updates.json`
  writeFileSync(join(appDir, 'release.json'), JSON.stringify({ version: '1.0.9', feedUrl }))

  const quit = vi.fn()
  const client = createUpdateClient({ installation: findInstallation(appDir), quit })
  const notices: string[] = []
  for (const name of ['update-available', 'update-downloaded', 'update-not-available'] as const) {
    client.on(name, () => notices.push(name))
  }
  client.on('error', (error) => notices.push(`error: ${(error as Error).message}`))
  const percents: number[] = []
  client.on('download-progress', ({ percent }) => percents.push(percent as number))
  return { root, served, client, quit, notices, percents }
}

it('stages a newer version beside the running one, and makes it the current one when asked', async () => {
  const { root, client, quit, notices, percents } = await setUp({ archive: makeArchive('1.0.10') })
  await client.checkForUpdates()
  expect(notices).toEqual(['update-available', 'update-downloaded'])
  expect(percents.at(-1)).toBe(100)
  expect(readlinkSync(join(root, 'current'))).toBe('versions/1.0.9')

  client.quitAndInstall()
  // Removes the exit handler that was just added, which would otherwise start the launcher when
  // the test process ends.
  client.cancelRestart()
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce())
  expect(readdirSync(root).sort()).toEqual(['current', 'versions'])
  execFileSync('test', ['-x', join(root, 'current', 'sidecar', 'zelvora-sidecar')])
  expect(readFileSync(join(root, 'current', 'link'))).toHaveLength(100_000)
})

it('has a version on the disk before it takes its place, where a power failure can no longer empty it', async () => {
  const { root, client } = await setUp({ archive: makeArchive('1.0.10') })
  const flushed: string[] = []
  // Opened only to reach the prototype that file handles share, where the spy also catches the
  // handles opened by the client.
  const file = await open(root)
  vi.spyOn(Object.getPrototypeOf(file) as typeof file, 'sync').mockImplementation(function (
    this: typeof file,
  ) {
    // The path is looked up during the call, so it shows where a file lay at that moment: still
    // under `incoming`, before the rename.
    flushed.push(relative(root, readlinkSync(`/proc/self/fd/${this.fd}`)))
    return Promise.resolve()
  })
  onTestFinished(() => void vi.restoreAllMocks())
  await file.close()
  await client.checkForUpdates()
  const folder = 'incoming/unpacked/zelvora-1.0.10'
  // The order in which a folder is listed isn't fixed, hence the sort. The symbolic link is absent
  // because only files and folders are flushed.
  expect(flushed.slice(0, -1).sort()).toEqual([
    folder,
    `${folder}/release.json`,
    `${folder}/sidecar`,
    `${folder}/sidecar/zelvora-sidecar`,
  ])
  expect(flushed.at(-1)).toBe('versions')
})

it('downloads a version only once, even if it is installed much later', async () => {
  const { root, served, client } = await setUp({ archive: makeArchive('1.0.10') })
  await client.checkForUpdates()
  // A new client has no downloaded version in memory, as after a restart, so it must find 1.0.10
  // in `versions`.
  const later = createUpdateClient({
    installation: findInstallation(join(root, 'versions', '1.0.9')),
    quit: () => {},
  })
  const downloaded = vi.fn()
  later.on('update-downloaded', downloaded)
  await later.checkForUpdates()
  expect(downloaded).toHaveBeenCalledWith({ version: '1.0.10' })
  expect(served.requests.filter((url) => url === '/archive.tar.gz')).toHaveLength(1)
})

/**
 * The link is resolved from `incoming/unpacked/zelvora-1.0.10`, so `../../../current` leads to the
 * existing `current` in the root. A target that doesn't exist would fail with a different error.
 */
const link = (target: string) => (folder: string) => symlinkSync(target, join(folder, 'bad'))

// The digest of 128 letters passes the feed's format check, so it fails only after the download.
// `-P` stops tar from stripping `../` off the renamed entry.
it.each<[string, Parameters<typeof makeArchive>[1], object, string]>([
  ['a wrong digest', undefined, { sha512: 'a'.repeat(128) }, 'not the one that was announced'],
  ['a truncated download', undefined, { size: 1_000_000 }, 'ended after'],
  ['more than was announced', undefined, { size: 10 }, 'larger than announced'],
  ['an absolute link', link('/etc/passwd'), {}, 'a link leaves the archive'],
  ['a link to its outside', link('../../../current'), {}, 'a link leaves the archive'],
  [
    'a path that leaves its folder',
    () => ['-P', '--transform=s,^outside,../../outside,', '--add-file=outside'],
    {},
    'an entry leaves the archive',
  ],
  ['another version', undefined, { version: '1.0.11' }, 'holds another version'],
  ['no usable digest', undefined, { sha512: '' }, 'feed is malformed'],
  ['a version that is a path', undefined, { version: '../9.0.0' }, 'feed is malformed'],
  ['an archive from elsewhere without HTTPS', undefined, { url: 'http://other.example/a' }, 'HTTPS only'],
])('installs nothing from a feed with %s', async (_what, spoil, feed, message) => {
  const archive = makeArchive('1.0.10', (folder) => {
    writeFileSync(join(folder, '..', 'outside'), 'x')
    return spoil?.(folder)
  })
  const { root, client, notices } = await setUp({ archive, feed })
  await client.checkForUpdates()
  expect(notices.at(-1)).toMatch(/^error: /)
  expect(notices.at(-1)).toContain(message)
  expect(() => client.quitAndInstall()).toThrow()
  expect(readdirSync(join(root, 'versions'))).toEqual(['1.0.9'])
  expect(readlinkSync(join(root, 'current'))).toBe('versions/1.0.9')
  expect(existsSync(join(root, 'incoming'))).toBe(false)
})

// The first differing part decides: 0.9.12 loses to 1.0.9 at 0 against 1, although 12 is greater
// than 9.
it.each(['1.0.9', '1.0.8', '0.9.12'])('stays as it is when the feed offers %s', async (version) => {
  const { client, notices } = await setUp({ archive: makeArchive('1.0.10'), feed: { version } })
  await client.checkForUpdates()
  expect(notices).toEqual(['update-not-available'])
})
