import { api } from '@shared/api'
import { API_ORIGIN } from './apiOrigin'

export interface VersionGate {
  /** True only when the service certainly no longer supports this version. */
  outdated: boolean
  /** Empty when the service doesn't say. */
  minVersion: string
  downloadUrl: string
}

const downloadPageOf = (origin: string) => `${origin}/desktop`

/** Used when the service sends no valid address of a download page. */
export const DEFAULT_DOWNLOAD_URL = downloadPageOf(API_ORIGIN)

/** Returns 1 when `a` is newer, -1 when it is older, and 0 when they are equal or one isn't a version. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const left = segmentsOf(a)
  const right = segmentsOf(b)
  if (!left || !right) return 0
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0)
    if (difference !== 0) return difference > 0 ? 1 : -1
  }
  return 0
}

export function isClientOutdated(current?: string | null, minimum?: string | null): boolean {
  return compareVersions(current ?? '', minimum ?? '') < 0
}

/** Returns the numbers at the start of a version. A suffix as in "1.2.0-beta.1" is ignored. */
function segmentsOf(version: string): number[] | undefined {
  return /^\d+(\.\d+)*/.exec(version.trim())?.[0].split('.').map(Number)
}

/** Accepts only a page on the service's own domain, because the system browser will open it. */
export function safeDownloadUrl(raw: unknown, origin = API_ORIGIN): string {
  const own = new URL(origin).hostname
  const url = typeof raw === 'string' ? URL.parse(raw) : null
  const trusted = url?.protocol === 'https:' && (url.hostname === own || url.hostname.endsWith(`.${own}`))
  return trusted ? url.href : downloadPageOf(origin)
}

interface Options {
  /** The running version. */
  current: string
  fetchGate?: typeof api.getDesktopMinVersion
}

/**
 * Asks the service whether it still supports this version. Never throws: an unclear answer must not lock the user
 * out.
 */
export async function checkVersionGate({
  current,
  fetchGate = api.getDesktopMinVersion,
}: Options): Promise<VersionGate> {
  try {
    const { min_version: minVersion, download_url: downloadUrl } = await fetchGate()
    return {
      outdated: isClientOutdated(current, minVersion),
      minVersion: minVersion ?? '',
      downloadUrl: safeDownloadUrl(downloadUrl),
    }
  } catch (error) {
    console.warn('[version-gate] проверка минимальной версии не удалась:', error)
    return { outdated: false, minVersion: '', downloadUrl: DEFAULT_DOWNLOAD_URL }
  }
}
