import { unlinkSync } from 'node:fs'

/** Removes a symbolic link, if there is one. Some releases of Node 24 and 25 leave it with `rmSync` if it leads nowhere. */
export function removeLink(path: string): void {
  try {
    unlinkSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
}
