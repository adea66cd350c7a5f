import { interfaceLanguage, t } from '@shared/i18n'
import { normalizeErrorCode } from './errorDetail'

/**
 * What a failure tells the user, in the interface language. `fallback` stands in for a message that isn't written for
 * users: an empty one, a bare code, or a program's own words, such as a parser's "Unexpected token '<'".
 */
export function failureText(failure: unknown, fallback: string): string {
  return failure instanceof Error && isForUsers(failure) ? t(failure.message) : fallback
}

function isForUsers({ name, message }: Error): boolean {
  // The browser's errors have names of their own: SyntaxError, TypeError and so on.
  if (!['Error', 'ApiError'].includes(name) || !message.trim() || normalizeErrorCode(message)) return false
  // In Russian, "Not Found" and its like come from a server's framework.
  return interfaceLanguage.value === 'en' || /[а-яё]/i.test(message)
}
