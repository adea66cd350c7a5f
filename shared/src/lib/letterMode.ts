import type { UserSettings } from '@shared/api'
import type { CoverLetterMode } from './accountFilters'

/** Who writes the letters. An empty letter of the user's own is still their own: they are about to write it. */
export function letterMode({
  use_cover_letter: used,
  fixed_cover_letter: letter,
}: Pick<UserSettings, 'use_cover_letter' | 'fixed_cover_letter'>): CoverLetterMode {
  if (!used) return 'off'
  return letter === null || letter === undefined ? 'ai' : 'fixed'
}
