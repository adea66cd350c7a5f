import { reactive } from 'vue'
import { t } from '@shared/i18n'
import { numberText } from '@shared/utils/localeText'

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const FIELDS = ':is(input, textarea, select):invalid'

function problemOf(field: Field): string {
  const { validity } = field
  const limit = (name: 'min' | 'max' | 'step') => numberText(Number(field.getAttribute(name)))
  if (validity.badInput) return t('Здесь нужно число.')
  if (validity.rangeUnderflow) return t('Не меньше {p0}.', { p0: limit('min') })
  if (validity.rangeOverflow) return t('Не больше {p0}.', { p0: limit('max') })
  if (validity.stepMismatch) return t('С шагом {p0}.', { p0: limit('step') })
  return t('Здесь нужен ответ.')
}

/**
 * Shows the browser's own checks of a form (`required`, `min`, `max`, `step`) as texts under the fields, in the
 * interface language. Put `v-on="listeners"` on the form, and pass `of(name)` as the `error` of the field with that name.
 */
export function useFieldProblems() {
  const problems = reactive(new Map<string, string>())

  const listeners = {
    invalidCapture(event: Event) {
      // Otherwise the browser shows its own message.
      event.preventDefault()
      const field = event.target as Field
      problems.set(field.name, problemOf(field))
      if (field.form?.querySelector(FIELDS) === field) field.focus()
    },
    input({ target }: Event) {
      const field = target as Field
      if (field.validity.valid) problems.delete(field.name)
    },
  }

  return { listeners, of: (name: string) => problems.get(name), clear: () => problems.clear() }
}
