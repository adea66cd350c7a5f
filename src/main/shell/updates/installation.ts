import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * An installed copy looks like this, and `current` is what the user's launcher starts:
 *
 *     ROOT/current -> versions/1.1.24
 *     ROOT/versions/1.1.24/release.json, zelvora, main/, renderer/, sidecar/, node_modules/
 */
export interface Installation {
  root: string
  /** The folder of the running version. */
  appDir: string
  version: string
  feedUrl: string
}

export const VERSIONS_FOLDER = 'versions'
export const CURRENT_LINK = 'current'
export const LAUNCHER = 'zelvora'
export const RELEASE_FILE = 'release.json'

/** The one folder at the top of a release's archive. */
export function archiveFolder(version: string): string {
  return `zelvora-${version}`
}

/** What the package says of itself. */
export interface Release {
  version: string
  feedUrl: string
}

/** The installed copy that `appDir` belongs to; null for a development build. */
export function findInstallation(appDir: string): Installation | null {
  const release = readRelease(appDir)
  return release && { root: dirname(dirname(appDir)), appDir, ...release }
}

/** Null when the folder holds no usable release file. */
export function readRelease(appDir: string): Release | null {
  let value: unknown
  try {
    value = JSON.parse(readFileSync(join(appDir, RELEASE_FILE), 'utf8'))
  } catch {
    return null
  }
  if (typeof value !== 'object' || value === null) return null
  const { version, feedUrl } = value as Record<string, unknown>
  return typeof version === 'string' && typeof feedUrl === 'string' ? { version, feedUrl } : null
}
