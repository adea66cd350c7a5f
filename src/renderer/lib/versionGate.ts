import { api } from '@shared/api'
import { API_ORIGIN } from './apiOrigin'

export interface VersionGate {
  /** True only when the client is certainly older than the service serves. */
  outdated: boolean
  /** Empty when the service names none. */
  minVersion: string
  downloadUrl: string
}

const downloadPageOf = (origin: string) => `${origin}/desktop`

/** Where a newer client can be had when the service names no page that can be trusted. */
export const DEFAULT_DOWNLOAD_URL = downloadPageOf(API_ORIGIN)

/** 1 when `a` is newer, -1 when it is older, 0 when they are equal or one of them is no version. */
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

/** The numbers that a version begins with. What follows them, as in "1.2.0-beta.1", makes it neither older nor newer. */
function segmentsOf(version: string): number[] | undefined {
  return /^\d+(\.\d+)*/.exec(version.trim())?.[0].split('.').map(Number)
}

/** The system opens this address, so only a page of the service's own domain passes. */
export function safeDownloadUrl(raw: unknown, origin = API_ORIGIN): string {
  const own = new URL(origin).hostname
  const url = typeof raw === 'string' ? URL.parse(raw) : null
  const trusted = url?.protocol === 'https:' && (url.hostname === own || url.hostname.endsWith(`.${own}`))
  return trusted ? url.href : downloadPageOf(origin)
}

interface Options {
  /** The version that runs. */
  current: string
  fetchGate?: typeof api.getDesktopMinVersion
}

/** Asks the service whether it still serves this version. Never fails: a doubt must not lock anybody out. */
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
