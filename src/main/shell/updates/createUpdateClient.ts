import { spawn } from 'node:child_process'
import { renameSync, symlinkSync } from 'node:fs'
import { mkdir, readdir, realpath, rename, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Listeners } from '../Listeners'
import { proxyFetch } from '../proxyFetch'
import { removeLink } from '../removeLink'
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

/** Downloads are unpacked in this folder, and moved to `versions` only when they are complete. */
const INCOMING_FOLDER = 'incoming'

export function createUpdateClient({ installation, quit }: UpdateClientOptions): UpdateClient {
  return installation ? new FeedUpdateClient(installation, quit) : new NoUpdateClient()
}

/** Used in development builds, which have no updates. */
class NoUpdateClient implements UpdateClient {
  on(): void {
    // there are no events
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
 * Updates an installed copy from a release feed. A new version is downloaded, verified and unpacked beside the
 * running one. Installing it means pointing the `current` link at it and restarting the application.
 */
class FeedUpdateClient implements UpdateClient {
  private readonly events = new Listeners<UpdateClientEvents>()
  private readonly versions: string
  private isBusy = false
  /** The downloaded version that can be installed. */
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
    // deferred, so that the page still gets the result of its call
    setImmediate(this.quit)
  }

  cancelRestart(): void {
    process.off('exit', this.restart)
  }

  /** Downloads the offered version and adds it to `versions`, completely or not at all. */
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

  /** Returns a progress callback that emits at most one event for each per cent. */
  private progressReporter(): (percent: number) => void {
    let last = -1
    return (percent) => {
      if (Math.floor(percent) === last) return
      last = Math.floor(percent)
      this.events.emit('download-progress', { percent })
    }
  }

  /**
   * Deletes other versions. The running one is kept, and so is the one that `current` points to, which may have
   * been installed by hand.
   */
  private async removeOtherVersions(): Promise<void> {
    const { root, appDir } = this.installation
    const kept = [appDir, await realpath(join(root, CURRENT_LINK))].map((folder) => basename(folder))
    const others = (await readdir(this.versions)).filter((name) => !kept.includes(name))
    await Promise.all(others.map((name) => rm(join(this.versions, name), { recursive: true, force: true })))
  }

  /**
   * Starts the new version when this process exits. Only then are the browser profile and the single-instance lock
   * free.
   */
  private readonly restart = (): void => {
    this.events.emit('before-quit-for-update')
    const launcher = join(this.installation.root, CURRENT_LINK, LAUNCHER)
    spawn(launcher, { detached: true, stdio: 'ignore' }).unref()
  }
}

/** Points the `current` link at `version`. The link is replaced in one step, so it always exists. */
function switchLink(root: string, version: string): void {
  const link = join(root, CURRENT_LINK)
  const next = `${link}.next`
  removeLink(next)
  symlinkSync(join(VERSIONS_FOLDER, version), next)
  renameSync(next, link)
}
