import { t } from '@shared/i18n'
import { commaItems } from '@shared/utils/commaList'

/** An example replaces the query; it is never added to it. */
export const applyQueryExample = (_current: string, example: string): string => example

export function insertButtonLabel(current: string, example: string): string {
  const query = current.trim()
  return query === '' || query === example.trim() ? t('Вставить') : t('Заменить')
}

export const splitKeywords = (value: string | null | undefined): string[] => commaItems(value)

/** The words of the preset that the field doesn't have yet, in any letter case. */
function missingKeywords(current: string, preset: string): string[] {
  const known = new Set(splitKeywords(current).map((word) => word.toLowerCase()))
  return splitKeywords(preset).filter((word) => {
    const key = word.toLowerCase()
    return !known.has(key) && known.add(key)
  })
}

/** The field's words as the user wrote them, then those of the preset that are missing. */
export const mergeKeywords = (current: string, preset: string): string =>
  [...splitKeywords(current), ...missingKeywords(current, preset)].join(', ')

export function keywordInsertLabel(current: string, preset: string): string {
  const isThere = splitKeywords(preset).length > 0 && missingKeywords(current, preset).length === 0
  return isThere ? t('Добавлено') : t('Добавить')
}
