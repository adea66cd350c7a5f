import { computed, reactive, readonly, ref } from 'vue'
import { api } from '@shared/api'
import type { useSettingsForm } from '@shared/composables/useSettingsForm'
import { t } from '@shared/i18n'
import { accepted } from '@shared/lib/accepted'
import { aiFilterEnabledFromIgnoreFlag, ignoreFlagFromAiFilterEnabled } from '@shared/lib/aiFilterSetting'
import { failureText } from '@shared/lib/failureText'
import { letterMode } from '@shared/lib/letterMode'

/** How cover letters are made, as a part of a settings form. */
export function useLetterSettings(form: ReturnType<typeof useSettingsForm>) {
  const generating = ref(false)
  /** The user's own text, and what has taken its place: the AI's, or none after a choice of other letters. */
  const replaced = ref<{ own: string; by: string } | null>(null)

  const mode = computed({
    get: () => (form.settings ? letterMode(form.settings) : 'off'),
    set(next) {
      if (!form.settings) return
      if (next !== 'fixed') replaceOwn('')
      form.settings.use_cover_letter = next !== 'off'
      form.settings.fixed_cover_letter = next === 'fixed' ? (form.settings.fixed_cover_letter ?? '') : null
    },
  })

  const aiFilter = computed({
    get: () => aiFilterEnabledFromIgnoreFlag(form.settings?.ignore_ai_cover_letter_filter),
    set(on) {
      if (form.settings) form.settings.ignore_ai_cover_letter_filter = ignoreFlagFromAiFilterEnabled(on)
    },
  })

  /** Remembers the user's text before another takes its place. */
  function replaceOwn(by: string): void {
    const own = form.settings?.fixed_cover_letter
    if (own?.trim()) replaced.value = { own, by }
  }

  /** Has the AI write the user's own letter from their resume, which takes up to two minutes. */
  async function generate(): Promise<void> {
    const { settings } = form
    if (!settings || generating.value) return
    generating.value = true
    form.error = ''
    const fallback = t('Ошибка генерации')
    try {
      const language = settings.cover_letter_language ?? undefined
      const answer = await accepted(api.generateFixedCoverLetter(null, null, null, language), fallback)
      if (!answer.letter) throw new Error(fallback)
      // Meanwhile the user may have chosen other letters.
      if (mode.value !== 'fixed') return
      replaceOwn(answer.letter)
      settings.fixed_cover_letter = answer.letter
    } catch (failure) {
      if (mode.value === 'fixed') form.error = failureText(failure, fallback)
    } finally {
      generating.value = false
    }
  }

  function restore(): void {
    if (form.settings && replaced.value) form.settings.fixed_cover_letter = replaced.value.own
  }

  return reactive({
    mode,
    aiFilter,
    generating: readonly(generating),
    generate,
    /** The user's own text can be brought back, until they edit what has taken its place. */
    restorable: computed(
      () => replaced.value !== null && replaced.value.by === form.settings?.fixed_cover_letter,
    ),
    restore,
  })
}
