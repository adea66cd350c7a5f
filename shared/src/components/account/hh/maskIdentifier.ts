/** Hides most of an e-mail address or phone number; its owner still recognises it. */
export function maskIdentifier(raw: string | null | undefined): string {
  const value = (raw ?? '').trim()
  if (!value) return ''
  const at = value.indexOf('@')
  if (at >= 0) {
    const shown = Math.min(2, Math.max(1, at - 1))
    return `${value.slice(0, Math.min(shown, at))}***${value.slice(at)}`
  }
  const digits = value.replace(/\D/g, '')
  const lastFour = `${digits.slice(-4, -2)}-${digits.slice(-2)}`
  if (/^[78]\d{10}$/.test(digits)) return `+7 *** *** ${lastFour}`
  if (digits.length >= 11 && digits.length <= 15) return `+${digits.slice(0, 3)} *** ${lastFour}`
  return `***${value.slice(-2)}`
}
