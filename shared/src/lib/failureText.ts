import { t } from '@shared/i18n'

/** What a failure says to the user, in the interface language; `fallback` when it says nothing. */
export function failureText(error: unknown, fallback: string): string {
  return error instanceof Error && error.message ? t(error.message) : fallback
}
