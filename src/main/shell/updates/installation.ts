import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * The folders of an installed copy. The user's launcher starts `current`.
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
const RELEASE_FILE = 'release.json'

/** Name of the top folder in a release archive. */
export function archiveFolder(version: string): string {
  return `zelvora-${version}`
}

/** Content of the release file. */
export interface Release {
  version: string
  feedUrl: string
}

/** Returns the installed copy that contains `appDir`, or null for a development build. */
export function findInstallation(appDir: string): Installation | null {
  const release = readRelease(appDir)
  return release && { root: dirname(dirname(appDir)), appDir, ...release }
}

/** Returns null if the release file is missing or malformed. */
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
