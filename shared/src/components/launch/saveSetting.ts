import { api, type SettingsPatch } from '@shared/api'
import { accepted } from '@shared/lib/accepted'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { settingsQuery } from '@shared/lib/serverQueries'

type SingleSetting = 'apply_model' | 'ignore_ai_cover_letter_filter'

/**
 * Saves one setting. Rejects when the server doesn't hold the value afterwards: if the answer was lost, the settings are
 * read to find out.
 */
export async function saveSetting<K extends SingleSetting>(
  key: K,
  value: SettingsPatch[K],
  fallback: string,
): Promise<void> {
  try {
    await accepted(api.updateSettings({ [key]: value }), fallback)
  } catch (failure) {
    const held = isAnswerLost(failure) ? await settingsQuery.refresh().catch(() => null) : null
    if (held?.[key] !== value) throw failure
  }
}
