/** Returns a random UUID. Pages without a secure origin have no `crypto.randomUUID`. */
export function newFeedbackRequestId(): string {
  const source = globalThis.crypto as Partial<Crypto> | undefined
  if (source?.randomUUID) return source.randomUUID()
  const bytes = source?.getRandomValues?.(new Uint8Array(16)) ?? Uint8Array.from({ length: 16 }, randomByte)
  // Version 4, RFC 4122 variant.
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

const randomByte = () => Math.floor(Math.random() * 256)
