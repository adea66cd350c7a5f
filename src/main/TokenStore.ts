import { existsSync, readFileSync, rmSync } from 'node:fs'
import { errorText } from './errorText'
import { replaceFile } from './replaceFile'
import type { SecretEncryption } from './shell/types'

/** Marks a token that was stored without encryption; such files are read, and never written. */
const PLAIN = 'PLAIN:'

interface TokenStoreOptions {
  path: string
  encryption: SecretEncryption
  /** Takes a warning when the token can't be kept encrypted on this machine. */
  onInsecureFallback: (warning: string) => void
}

/**
 * Keeps the sign-in token in an encrypted file or, where the system encrypts nothing, in memory until the
 * application ends. Operations run one after the other, in the order in which they were asked for.
 */
export class TokenStore {
  private queue: Promise<unknown> = Promise.resolve()
  private sessionToken: string | null = null

  constructor(private readonly options: TokenStoreOptions) {}

  /** The stored token; null when there is none, or none that can be read. */
  get(): Promise<string | null> {
    return this.enqueue(async () => {
      if (this.sessionToken !== null) return this.sessionToken
      const { path } = this.options
      if (!existsSync(path)) return null
      const data = readFileSync(path)
      return data.subarray(0, PLAIN.length).toString('latin1') === PLAIN
        ? await this.adoptPlain(data.subarray(PLAIN.length).toString('utf8'))
        : await this.decrypt(data)
    })
  }

  /** `beforeCommit` runs right before anything changes; when it throws, nothing does. */
  set(value: string, beforeCommit?: () => void): Promise<void> {
    return this.enqueue(async () => {
      const { path, encryption, onInsecureFallback } = this.options
      if (await this.canEncrypt()) {
        const data = await encryption.encrypt(value)
        beforeCommit?.()
        replaceFile(path, data)
        this.sessionToken = null
        return
      }
      onInsecureFallback('шифрование системы недоступно: вход сохранится только до закрытия приложения')
      beforeCommit?.()
      this.sessionToken = value
      rmSync(path, { force: true })
    })
  }

  clear(): Promise<void> {
    return this.enqueue(() => {
      this.sessionToken = null
      rmSync(this.options.path, { force: true })
    })
  }

  private enqueue<T>(operation: () => T | Promise<T>): Promise<T> {
    const result = this.queue.then(operation)
    this.queue = result.catch(() => undefined)
    return result
  }

  private async canEncrypt(): Promise<boolean> {
    try {
      return await this.options.encryption.isAvailable()
    } catch {
      return false
    }
  }

  /** A token in the clear stays so no longer than it must; failing to encrypt it signs nobody out. */
  private async adoptPlain(token: string): Promise<string> {
    if (await this.canEncrypt()) {
      try {
        replaceFile(this.options.path, await this.options.encryption.encrypt(token))
      } catch (error) {
        this.options.onInsecureFallback(`не удалось зашифровать сохранённый вход: ${errorText(error)}`)
      }
    }
    return token
  }

  private async decrypt(data: Buffer): Promise<string | null> {
    const { path, encryption } = this.options
    let secret: { text: string; shouldReEncrypt: boolean }
    try {
      secret = await encryption.decrypt(data)
    } catch {
      // the keyring may only be locked for now, so the file stays
      return null
    }
    if (secret.shouldReEncrypt) replaceFile(path, await encryption.encrypt(secret.text))
    return secret.text
  }
}
