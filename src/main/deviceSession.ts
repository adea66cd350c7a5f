const DEFAULT_INTERVAL_SEC = 2
const DEFAULT_EXPIRES_SEC = 600
const MIN_INTERVAL_SEC = 1

/** A pair of codes that waits for its user's approval; times in seconds. */
export interface DeviceSession {
  deviceCode: string
  userCode: string
  verificationUrl: string
  interval: number
  expiresIn: number
}

/** The session in the server's answer to a start; null when a code or the page's address is missing. */
export function parseSession(value: unknown): DeviceSession | null {
  if (typeof value !== 'object' || value === null) return null
  const answer = value as Record<string, unknown>
  const { device_code: deviceCode, user_code: userCode, verification_url: verificationUrl } = answer
  if (!isFilled(deviceCode) || !isFilled(userCode) || !isFilled(verificationUrl)) return null
  return {
    deviceCode,
    userCode,
    verificationUrl,
    interval: Math.max(MIN_INTERVAL_SEC, positive(answer.interval, DEFAULT_INTERVAL_SEC)),
    expiresIn: positive(answer.expires_in, DEFAULT_EXPIRES_SEC),
  }
}

export function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

function positive(value: unknown, fallback: number): number {
  return typeof value === 'number' && value > 0 ? value : fallback
}
