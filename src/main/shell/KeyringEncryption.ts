import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { SecretEncryption } from './types'

const CIPHER = 'aes-256-gcm'
const MARK = Buffer.from('zv1')
const KEY_LENGTH = 32
const IV_LENGTH = 12
const TAG_LENGTH = 16

/**
 * Encrypts small secrets with AES-256-GCM. The random key is stored in the desktop's keyring; without a keyring
 * there is no encryption.
 */
export class KeyringEncryption implements SecretEncryption {
  /** Read only once, even if that fails: each attempt can ask the user to unlock the keyring. */
  private key: Promise<Buffer> | null = null

  constructor(private readonly service: string) {}

  isAvailable(): Promise<boolean> {
    return this.getKey().then(
      () => true,
      () => false,
    )
  }

  async encrypt(text: string): Promise<Buffer> {
    const iv = randomBytes(IV_LENGTH)
    const cipher = createCipheriv(CIPHER, await this.getKey(), iv)
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([MARK, iv, cipher.getAuthTag(), body])
  }

  async decrypt(data: Buffer): Promise<{ text: string; shouldReEncrypt: boolean }> {
    const tagStart = MARK.length + IV_LENGTH
    const bodyStart = tagStart + TAG_LENGTH
    if (data.length < bodyStart || !data.subarray(0, MARK.length).equals(MARK)) {
      throw new Error('Not a secret of this application')
    }
    const decipher = createDecipheriv(CIPHER, await this.getKey(), data.subarray(MARK.length, tagStart))
    decipher.setAuthTag(data.subarray(tagStart, bodyStart))
    const text = Buffer.concat([decipher.update(data.subarray(bodyStart)), decipher.final()]).toString('utf8')
    return { text, shouldReEncrypt: false }
  }

  private getKey(): Promise<Buffer> {
    this.key ??= this.findKey()
    return this.key
  }

  private async findKey(): Promise<Buffer> {
    // Loaded on first use, so that the window opens sooner.
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // The default can be the kernel's keyring, which is lost when the computer restarts.
    const entry = new AsyncEntry(this.service, 'secrets', { linux: { store: 'secret-service' } })
    const stored = await entry.getSecret()
    if (stored?.length === KEY_LENGTH) return Buffer.from(stored)
    const key = randomBytes(KEY_LENGTH)
    await entry.setSecret(key)
    return key
  }
}
