/** Returns the port that the sidecar prints when it is ready, or null for any other line. */
export function parsePortHandshake(line: string): number | null {
  let value: unknown
  try {
    value = JSON.parse(line.trim())
  } catch {
    return null
  }
  if (typeof value !== 'object' || value === null || !('port' in value)) return null
  const { port } = value
  return typeof port === 'number' && Number.isInteger(port) && port >= 0 ? port : null
}
