/*
 * Presents the cover letter fields of a settings form as writable computed values, so edits go
 * straight into form.settings and no second copy is kept here. Until the settings have loaded,
 * reads give defaults and writes to the mode, text and filter are dropped.
 */
import { computed, reactive } from 'vue'
import { useOwnLetter } from '@shared/components/coverLetter/useOwnLetter'
import type { useSettingsForm } from '@shared/composables/useSettingsForm'
import { aiFilterEnabledFromIgnoreFlag, ignoreFlagFromAiFilterEnabled } from '@shared/lib/aiFilterSetting'
import { letterMode } from '@shared/lib/letterMode'

/** How cover letters are made, as a part of a settings form. */
export function useLetterSettings(form: ReturnType<typeof useSettingsForm>) {
  const text = computed({
    get: () => form.settings?.fixed_cover_letter ?? '',
    set(letter) {
      if (form.settings) form.settings.fixed_cover_letter = letter
    },
  })
  // isUsed names mode, which is declared further down, so it must stay a function that is called
  // only after the setup has reached that declaration.
  const own = useOwnLetter({
    get: () => text.value,
    set: (letter) => (text.value = letter),
    isUsed: () => mode.value === 'fixed',
    language: () => form.settings?.cover_letter_language,
  })

  const mode = computed({
    get: () => (form.settings ? letterMode(form.settings) : 'off'),
    set(next) {
      if (!form.settings) return
      // Without a text of their own, the server has the AI write the letters.
      if (next !== 'fixed') own.replace('')
      form.settings.use_cover_letter = next !== 'off'
      // The text getter turns null into '', so choosing 'fixed' without a letter stores '', while
      // the other modes store null.
      form.settings.fixed_cover_letter = next === 'fixed' ? text.value : null
    },
  })

  const aiFilter = computed({
    get: () => aiFilterEnabledFromIgnoreFlag(form.settings?.ignore_ai_cover_letter_filter),
    set(on) {
      if (form.settings) form.settings.ignore_ai_cover_letter_filter = ignoreFlagFromAiFilterEnabled(on)
    },
  })

  return reactive({ mode, text, own, aiFilter })
}
