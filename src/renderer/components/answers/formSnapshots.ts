import type { LinkedInDiagnostics } from '@/lib/SidecarClient'

/** A screenshot and the HTML of one LinkedIn form on which a run failed. Both files have the same name. */
export interface LinkedInFormSnapshot {
  stem: string
  /** File names; null when the file is missing. */
  png: string | null
  html: string | null
}

/** Groups the files by name, in the order in which the names first appear. */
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
