import { spawn } from 'node:child_process'
import { renameSync, rmSync, symlinkSync } from 'node:fs'
import { mkdir, readdir, realpath, rename, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Listeners } from '../Listeners'
import { proxyFetch } from '../proxyFetch'
import type { UpdateClient, UpdateClientEvents, UpdateClientOptions } from '../types'
import { downloadArchive } from './downloadArchive'
import { isNewer, type Offer, readFeed } from './feed'
import { flush, flushFolder } from './flushFolder'
import {
  archiveFolder,
  CURRENT_LINK,
  type Installation,
  LAUNCHER,
  readRelease,
  VERSIONS_FOLDER,
} from './installation'
import { unpackArchive } from './unpackArchive'

/** Downloads and unpacked archives that aren't complete lie here, so that `versions` holds only whole ones. */
const INCOMING_FOLDER = 'incoming'

export function createUpdateClient({ installation, quit }: UpdateClientOptions): UpdateClient {
  return installation ? new FeedUpdateClient(installation, quit) : new NoUpdateClient()
}

/** A development build has nothing to update. */
class NoUpdateClient implements UpdateClient {
  on(): void {
    // no notice ever comes
  }

  checkForUpdates(): Promise<void> {
    return Promise.reject(new Error('only an installed copy updates itself'))
  }

  quitAndInstall(): void {
    throw new Error('only an installed copy updates itself')
  }

  cancelRestart(): void {
    // no restart was planned
  }
}

/**
 * Updates an installed copy from a feed. A version is downloaded beside the running one, checked, unpacked, and only
 * then named as downloaded; installing it is the switch of one link, after which the application starts anew.
 */
class FeedUpdateClient implements UpdateClient {
  private readonly events = new Listeners<UpdateClientEvents>()
  private readonly versions: string
  private isBusy = false
  /** The version that waits to be installed. */
  private ready: string | null = null

  constructor(
    private readonly installation: Installation,
    private readonly quit: () => void,
  ) {
    this.versions = join(installation.root, VERSIONS_FOLDER)
  }

  on<K extends keyof UpdateClientEvents>(event: K, handler: UpdateClientEvents[K]): void {
    this.events.on(event, handler)
  }

  async checkForUpdates(): Promise<void> {
    if (this.isBusy || this.ready) return
    this.isBusy = true
    try {
      this.events.emit('checking-for-update')
      const offer = await readFeed(this.installation.feedUrl, proxyFetch)
      if (!isNewer(offer.version, this.installation.version)) {
        this.events.emit('update-not-available')
        return
      }
      this.events.emit('update-available', { version: offer.version })
      await this.stage(offer)
      this.ready = offer.version
      this.events.emit('update-downloaded', { version: offer.version })
    } catch (error) {
      this.events.emit('error', error)
    } finally {
      this.isBusy = false
    }
  }

  quitAndInstall(): void {
    if (!this.ready) throw new Error('no update was downloaded')
    switchLink(this.installation.root, this.ready)
    process.off('exit', this.restart).once('exit', this.restart)
    // later, so that the page still hears that the installation began
    setImmediate(this.quit)
  }

  cancelRestart(): void {
    process.off('exit', this.restart)
  }

  /** Puts the offered version beside the running one, whole or not at all. */
  private async stage(offer: Offer): Promise<void> {
    const { root, feedUrl } = this.installation
    const target = join(this.versions, offer.version)
    if (readRelease(target)?.version === offer.version) return

    const incoming = join(root, INCOMING_FOLDER)
    await rm(incoming, { recursive: true, force: true })
    await mkdir(incoming, { mode: 0o700 })
    try {
      const file = join(incoming, 'archive.tar.gz')
      await downloadArchive({ offer, feedUrl, file, http: proxyFetch, onProgress: this.progressReporter() })
      await unpackArchive(file, join(incoming, 'unpacked'))
      const folder = join(incoming, 'unpacked', archiveFolder(offer.version))
      if (readRelease(folder)?.version !== offer.version) throw new Error('the archive holds another version')
      await this.removeOtherVersions()
      await flushFolder(folder)
      await rename(folder, target)
      await flush(this.versions)
    } finally {
      await rm(incoming, { recursive: true, force: true })
    }
  }

  /** One notice for each per cent is plenty. */
  private progressReporter(): (percent: number) => void {
    let last = -1
    return (percent) => {
      if (Math.floor(percent) === last) return
      last = Math.floor(percent)
      this.events.emit('download-progress', { percent })
    }
  }

  /** Keeps the running version, and the one that starts next: somebody may have installed it by hand. */
  private async removeOtherVersions(): Promise<void> {
    const { root, appDir } = this.installation
    const kept = [appDir, await realpath(join(root, CURRENT_LINK))].map((folder) => basename(folder))
    const others = (await readdir(this.versions)).filter((name) => !kept.includes(name))
    await Promise.all(others.map((name) => rm(join(this.versions, name), { recursive: true, force: true })))
  }

  /** Runs as the last act of this process: only then are the window's profile and the lock free. */
  private readonly restart = (): void => {
    this.events.emit('before-quit-for-update')
    const launcher = join(this.installation.root, CURRENT_LINK, LAUNCHER)
    spawn(launcher, { detached: true, stdio: 'ignore' }).unref()
  }
}

/** Makes `version` the one that starts from now on; at no moment is there none. */
function switchLink(root: string, version: string): void {
  const link = join(root, CURRENT_LINK)
  const next = `${link}.next`
  rmSync(next, { force: true })
  symlinkSync(join(VERSIONS_FOLDER, version), next)
  renameSync(next, link)
}
