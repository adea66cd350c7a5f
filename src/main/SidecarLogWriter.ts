import { appendFileSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

export const DEFAULT_MAX_BYTES = 5 * 1024 * 1024

/**
 * Writes the host's log, which includes the sidecar's error output. When the log gets too large, it is renamed to
 * `.old`. Errors are ignored: a full disk loses log lines and nothing else.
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
      // a log that can't be written must not stop the application
    }
  }

  /** Writes one line with the current time. `message` begins with a tag such as `[renderer]`. */
  writeLine(message: string): void {
    this.write(`[${new Date().toISOString()}] ${message}\n`)
  }
}
