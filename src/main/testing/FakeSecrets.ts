import type { SecretEncryption } from '../shell/types'

/** Stands in for the system's encryption: turns every byte around, so that a text in the clear shows. */
export class FakeSecrets implements SecretEncryption {
  available = true
  shouldReEncrypt = false

  isAvailable(): Promise<boolean> {
    return Promise.resolve(this.available)
  }

  encrypt(text: string): Promise<Buffer> {
    return Promise.resolve(invert(Buffer.from(text)))
  }

  decrypt(data: Buffer): Promise<{ text: string; shouldReEncrypt: boolean }> {
    const text = invert(data).toString()
    if (!text.startsWith('jwt')) return Promise.reject(new Error('made with another key'))
    return Promise.resolve({ text, shouldReEncrypt: this.shouldReEncrypt })
  }
}

function invert(data: Buffer): Buffer {
  return Buffer.from(data.map((byte) => 255 - byte))
}
