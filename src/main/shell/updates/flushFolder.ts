import { open, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Writes a folder with all its files to the disk itself. Without this, a folder that is renamed right afterwards can
 * come out of a power failure with its new name and empty files.
 */
export async function flushFolder(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await flushFolder(path)
    else if (entry.isFile()) await flush(path)
  }
  await flush(folder)
}

/** For a folder, this is the list of its names. */
export async function flush(path: string): Promise<void> {
  const file = await open(path, 'r')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}
