import type { SettingsSaveResult } from '@shared/api'
import { t } from '@shared/i18n'

/** Why the server refused a save that it answered; null when it took everything. */
export function extractSaveError(result: SettingsSaveResult | null | undefined): string | null {
  if (!result || result.ok) return null
  return result.error || t('Ошибка сохранения')
}

/**
 * Why a save of search filters did not take place; null when it did. The server writes them even when it refuses
 * another key beside them, except without an HH account to keep them for.
 */
export function extractFiltersSaveError(result: SettingsSaveResult | null | undefined): string | null {
  if (!result || result.ok || result.reason !== 'no_active_session') return null
  return result.error || t('Подключите HH-аккаунт, чтобы сохранить фильтры')
}

/** A fixed letter that was chosen must say something; without one the AI writes. */
export function fixedLetterEmptyError(settings: {
  use_cover_letter?: boolean | null
  fixed_cover_letter?: string | null
}): string | null {
  const letter = settings.fixed_cover_letter
  if (!settings.use_cover_letter || letter === null || letter === undefined || letter.trim()) return null
  return t('Введи текст сопроводительного письма — или переключи режим на AI')
}
