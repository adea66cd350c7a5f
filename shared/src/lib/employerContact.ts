import type { ProfileContact } from '@shared/api'

/** The contact that the AI gives to employers, and where it comes from. */
export type EmployerContact =
  { source: 'wishes' | 'telegram' | 'email'; value: string } | { source: 'none'; value?: undefined }

const LINE_MAX_LENGTH = 200

/**
 * Finds a contact in a line of the user's wishes: a user name with "@", a link to a Telegram profile, an email address
 * or a Russian phone number. A Cyrillic word may touch it, because `\w` knows only Latin letters.
 */
export const EXPLICIT_CONTACT_RE = new RegExp(
  [
    String.raw`(?<![\w.])@\w{4,}`,
    String.raw`(?:t|telegram)\.me/\w`,
    String.raw`[\w.+-]+@[\w-]+\.[\w.]+`,
    String.raw`(?:\+7|(?<!\w)8)[\s(-]*\d{3}[\s)-]*\d{3}[\s-]*\d{2}[\s-]*\d{2}(?!\w)`,
  ].join('|'),
  'i',
)

/** Returns the lines of the wishes that name a contact. */
export function wishesContactLines(wishes: string | null | undefined): string[] {
  return (wishes ?? '')
    .split(/\r?\n/)
    .filter((line) => EXPLICIT_CONTACT_RE.test(line))
    .map((line) => line.trim().slice(0, LINE_MAX_LENGTH))
}

/** Chooses the contact by the server's rule: the wishes, then Telegram, then the email address. */
export function employerContact(
  wishes: string | null | undefined,
  profile: ProfileContact | null | undefined,
): EmployerContact {
  const lines = wishesContactLines(wishes)
  if (lines.length > 0) return { source: 'wishes', value: lines.join(', ') }
  const telegram = profile?.telegram?.trim().replace(/^@/, '')
  if (telegram) return { source: 'telegram', value: `@${telegram}` }
  const email = profile?.email?.trim()
  return email ? { source: 'email', value: email } : { source: 'none' }
}
