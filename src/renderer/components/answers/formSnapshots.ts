import type { LinkedInDiagnostics } from '@/lib/SidecarClient'

/** How one LinkedIn form looked that gave trouble: a picture of the page and its code, under one name. */
export interface LinkedInFormSnapshot {
  stem: string
  /** The file names; null for what is missing. */
  png: string | null
  html: string | null
}

/** Pairs the files of the folder by name, in the order in which the names first appear. */
export function pairSnapshots(files: LinkedInDiagnostics['files']): LinkedInFormSnapshot[] {
  const snapshots = new Map<string, LinkedInFormSnapshot>()
  for (const { name } of files) {
    const dot = name.lastIndexOf('.')
    if (dot < 1) continue
    const stem = name.slice(0, dot)
    const snapshot = snapshots.get(stem) ?? { stem, png: null, html: null }
    if (name.endsWith('.png')) snapshot.png = name
    if (name.endsWith('.html')) snapshot.html = name
    snapshots.set(stem, snapshot)
  }
  return [...snapshots.values()]
}
