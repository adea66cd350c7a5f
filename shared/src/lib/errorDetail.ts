import { t } from '@shared/i18n'
import { countText } from '@shared/utils/countText'
import { isRecord } from '@shared/utils/isRecord'

/** One refused field of a validation answer. */
export interface FieldError {
  /** Path of the field, its parts joined with "."; empty when the server named none. */
  loc: string
  type: string
  max?: number
  min?: number
}

export interface ParsedDetail {
  message: string
  code?: string
  fields?: FieldError[]
}

/** Returns the error code in a text. Codes are snake_case; the server may add a description after a colon. */
export function normalizeErrorCode(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const code = value.split(':', 1)[0]?.trim() ?? ''
  return /^[a-z][a-z0-9_]*$/.test(code) ? code : undefined
}

export function toFieldError(item: unknown): FieldError {
  const source = isRecord(item) ? item : {}
  const loc = Array.isArray(source.loc) ? source.loc.filter((part) => part !== 'body').join('.') : ''
  const field: FieldError = { loc, type: typeof source.type === 'string' ? source.type : '' }
  const context = isRecord(source.ctx) ? source.ctx : {}
  if (typeof context.max_length === 'number') field.max = context.max_length
  if (typeof context.min_length === 'number') field.min = context.min_length
  return field
}

export function fieldMessage(field: FieldError): string {
  if (field.type === 'string_too_long' && field.max) {
    const most = countText(field.max, t('символа', {}, 'of'), t('символов'), t('символов'))
    return t('Слишком длинный текст: не больше {p0}.', { p0: most })
  }
  if (field.type === 'missing' || field.type === 'string_too_short') return t('Заполни обязательные поля.')
  return t('Проверь введённые данные.')
}

/** Reads the `detail` of an error answer: a text, an object, or a list of refused fields. */
export function parseErrorDetail(raw: unknown): ParsedDetail {
  if (typeof raw === 'string') return withCode(raw, normalizeErrorCode(raw))
  if (Array.isArray(raw)) {
    const fields = raw.map(toFieldError)
    const message = [...new Set(fields.map(fieldMessage))].join(' ') || t('Проверь введённые данные.')
    return { message, code: 'validation_error', fields }
  }
  if (isRecord(raw)) {
    const code = normalizeErrorCode(raw.error) ?? normalizeErrorCode(raw.code)
    const message = typeof raw.message === 'string' ? raw.message : ''
    return withCode(message || code || t('Не удалось выполнить действие. Попробуй ещё раз.'), code)
  }
  return { message: typeof raw === 'number' || typeof raw === 'boolean' ? String(raw) : '' }
}

function withCode(message: string, code: string | undefined): ParsedDetail {
  return code === undefined ? { message } : { message, code }
}

/** Returns the seconds to wait from a `Retry-After` header, which holds a number of seconds or an HTTP date. */
export function retryAfterSeconds(
  header: string | null | undefined,
  now: number = Date.now(),
): number | undefined {
  const value = header?.trim()
  if (!value) return undefined
  if (/^\d+$/.test(value)) return Number(value)
  // Date.parse accepts "1.5" and "-3" as well; an HTTP date always contains letters.
  if (!/[a-z]/i.test(value)) return undefined
  const time = Date.parse(value)
  return Number.isNaN(time) ? undefined : Math.max(0, Math.ceil((time - now) / 1000))
}

export function tooManyRequestsMessage(seconds?: number): string {
  return seconds
    ? t('Слишком много запросов. Повтори через {p0} с.', { p0: seconds })
    : t('Слишком много запросов. Повтори чуть позже.')
}
