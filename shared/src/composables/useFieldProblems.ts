import { reactive } from 'vue'
import { t } from '@shared/i18n'

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const FIELDS = ':is(input, textarea, select):invalid'

/** A field that refuses what is in it says why by itself. */
const problemOf = ({ validity, validationMessage }: Field): string =>
  validity.customError ? validationMessage : t('Здесь нужен ответ.')

/**
 * Shows the browser's own checks of a form (`required`, and the limits of a `NumberField`) as texts under the fields, in
 * the interface language. Put `v-on="listeners"` on the form, and pass `of(name)` as the `error` of the field with that
 * name.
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
