import { closeSync, fchmodSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Replaces a file as a whole: after a crash it holds either the old content or the new, never a part. Only its
 * owner can read it.
 */
export function replaceFile(path: string, content: string | Uint8Array): void {
  const draft = `${path}.tmp`
  try {
    const file = openSync(draft, 'w', 0o600)
    try {
      // a draft left by a crash keeps the permissions it had
      fchmodSync(file, 0o600)
      writeFileSync(file, content)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(draft, path)
  } finally {
    rmSync(draft, { force: true })
  }
}
