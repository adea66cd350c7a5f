import { existsSync, readFileSync, rmSync } from 'node:fs'
import { errorText } from './errorText'
import { replaceFile } from './replaceFile'
import type { SecretEncryption } from './shell/types'

/** Prefix of a token that was stored without encryption. Such files are read but no longer written. */
const PLAIN = 'PLAIN:'

interface TokenStoreOptions {
  path: string
  encryption: SecretEncryption
  /** Called with a warning if the token can't be encrypted on this computer. */
  onInsecureFallback: (warning: string) => void
}

/**
 * Keeps the sign-in token in an encrypted file or, if the system offers no encryption, in memory until the
 * application ends. Operations run one after the other, in the order of the calls.
 */
export class TokenStore {
  private queue: Promise<unknown> = Promise.resolve()
  private sessionToken: string | null = null

  constructor(private readonly options: TokenStoreOptions) {}

  /** Returns the stored token, or null if there is none or it can't be read. */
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

  /** False while the token is only in memory. */
  get lasts(): boolean {
    return this.sessionToken === null
  }

  /** `beforeCommit` runs right before the change. If it throws, nothing is changed. */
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

  /** Encrypts a token that was stored as plain text. If that fails, the user stays signed in all the same. */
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
