import type { SettingsSaveResult } from '@shared/api'
import { t } from '@shared/i18n'

/** Returns why the server refused the save, or null when it saved everything. */
export function extractSaveError(result: SettingsSaveResult | null | undefined): string | null {
  if (!result || result.ok) return null
  return result.error || t('Ошибка сохранения')
}

/**
 * Returns why search filters weren't saved, or null when they were. The server saves them even when it refuses another
 * key of the same request. Only without an HH account it can't.
 */
export function extractFiltersSaveError(result: SettingsSaveResult | null | undefined): string | null {
  if (!result || result.ok || result.reason !== 'no_active_session') return null
  return result.error || t('Подключите HH-аккаунт, чтобы сохранить фильтры')
}

/** Returns an error when the user has chosen a letter of their own and left it empty. */
export function fixedLetterEmptyError(settings: {
  use_cover_letter?: boolean | null
  fixed_cover_letter?: string | null
}): string | null {
  const letter = settings.fixed_cover_letter
  if (!settings.use_cover_letter || letter === null || letter === undefined || letter.trim()) return null
  return t('Введи текст сопроводительного письма — или переключи режим на AI')
}
