import type { UserSettings } from '@shared/api'
import { t } from '@shared/i18n'
import type { CoverLetterMode } from './accountFilters'

/** Who writes the letters. An empty letter of the user's own is still their own: they are about to write it. */
export function letterMode({
  use_cover_letter: used,
  fixed_cover_letter: letter,
}: Pick<UserSettings, 'use_cover_letter' | 'fixed_cover_letter'>): CoverLetterMode {
  if (!used) return 'off'
  return letter === null || letter === undefined ? 'ai' : 'fixed'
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
