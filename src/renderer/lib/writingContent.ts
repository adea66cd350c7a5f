import type { WritingContent } from '@/lib/sidecar/writingRecords'
import { t } from '@shared/i18n'
import { plainCopy } from '@shared/utils/plainCopy'

/** The longest texts of a document, in UTF-16 units, as in `length` and `maxlength`. They are checked in this order. */
export const WRITING_LIMITS = {
  topic: 300,
  audience: 600,
  goal: 600,
  style_sample: 3000,
  outline: 4000,
  title: 300,
  body_markdown: 20_000,
} as const

export const MAX_SOURCES = 20
/** Of all sources together. */
export const MAX_SOURCES_LENGTH = 20_000

export const emptyWritingContent = (): WritingContent => ({
  format: 'article',
  language: 'ru',
  tone: 'professional',
  topic: '',
  audience: '',
  goal: '',
  style_sample: '',
  sources: [],
  ideas: [],
  outline: '',
  title: '',
  body_markdown: '',
  review_items: [],
  source_draft_id: null,
})

const FIELDS = Object.keys(emptyWritingContent()) as (keyof WritingContent)[]

const ordered = (record: WritingContent) =>
  Object.fromEntries(FIELDS.map((name) => [name, record[name]])) as unknown as WritingContent

/** Returns a copy of the content alone, its fields always in the same order. */
export const writingContent = (record: WritingContent): WritingContent => plainCopy(ordered(record))

/** Two documents have the same content if these texts are equal. */
export const writingContentKey = (record: WritingContent): string => JSON.stringify(ordered(record))

export const sourcesLength = (content: Pick<WritingContent, 'sources'>): number =>
  content.sources.reduce((sum, { text }) => sum + text.length, 0)

/** Returns why the content can't be saved, or an empty text. */
export function writingInputError(content: WritingContent): string {
  for (const [name, limit] of Object.entries(WRITING_LIMITS)) {
    if (content[name as keyof typeof WRITING_LIMITS].length > limit) {
      return t('Превышен лимит поля: {p0} символов.', { p0: limit })
    }
  }
  if (content.sources.length > MAX_SOURCES || sourcesLength(content) > MAX_SOURCES_LENGTH) {
    return t('Источники: не более 20 и 20 000 символов суммарно. Сократите их перед сохранением.')
  }
  return content.sources.some(({ text }) => !text.trim())
    ? t('Источник не может быть пустым. Заполните его или удалите.')
    : ''
}
