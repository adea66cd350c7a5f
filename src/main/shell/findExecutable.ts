import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Ubuntu's `chromium-browser` starts the program of this folder, which isn't always on PATH. */
const SNAPS = '/snap/bin'

/** Returns the path of the first of these programs that is on PATH, or null if there is none. */
export function findExecutable(...names: string[]): string | null {
  const folders = [...(process.env.PATH ?? '').split(delimiter).filter(Boolean), SNAPS]
  for (const name of names) {
    const file = folders.map((folder) => join(folder, name)).find(isExecutable)
    if (file) return file
  }
  return null
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}
