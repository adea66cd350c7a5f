import { appendFileSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

export const DEFAULT_MAX_BYTES = 5 * 1024 * 1024

/**
 * The host's log, with the sidecar's error output in it. It keeps one older generation (`.old`), and a disk that
 * is full or read-only costs lines, never the application.
 */
export class SidecarLogWriter {
  private size: number | null = null
  private hasFolder = false

  constructor(
    private readonly path: string,
    private readonly maxBytes = DEFAULT_MAX_BYTES,
  ) {}

  write(chunk: string): void {
    try {
      if (!this.hasFolder) {
        mkdirSync(dirname(this.path), { recursive: true })
        this.hasFolder = true
      }
      this.size ??= existsSync(this.path) ? statSync(this.path).size : 0
      appendFileSync(this.path, chunk)
      this.size += Buffer.byteLength(chunk)
      if (this.size > this.maxBytes) {
        renameSync(this.path, `${this.path}.old`)
        this.size = 0
      }
    } catch {
      // nobody is left to tell
    }
  }

  /** Writes one line with the time in front; `message` carries its own tag. */
  writeLine(message: string): void {
    this.write(`[${new Date().toISOString()}] ${message}\n`)
  }
}
