const DEFAULT_INTERVAL_SEC = 2
const DEFAULT_EXPIRES_SEC = 600
const MIN_INTERVAL_SEC = 1

/** A sign-in that waits for the user's confirmation. Times are in seconds. */
export interface DeviceSession {
  deviceCode: string
  userCode: string
  verificationUrl: string
  interval: number
  expiresIn: number
}

/**
 * Reads the server's response to a new sign-in. Returns null if a code or the address of the confirmation page is
 * missing.
 */
export function parseSession(value: unknown): DeviceSession | null {
  if (typeof value !== 'object' || value === null) return null
  const response = value as Record<string, unknown>
  const { device_code: deviceCode, user_code: userCode, verification_url: verificationUrl } = response
  if (!isFilled(deviceCode) || !isFilled(userCode) || !isFilled(verificationUrl)) return null
  return {
    deviceCode,
    userCode,
    verificationUrl,
    interval: Math.max(MIN_INTERVAL_SEC, positive(response.interval, DEFAULT_INTERVAL_SEC)),
    expiresIn: positive(response.expires_in, DEFAULT_EXPIRES_SEC),
  }
}

export function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

function positive(value: unknown, fallback: number): number {
  return typeof value === 'number' && value > 0 ? value : fallback
}
