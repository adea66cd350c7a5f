import { api, type SettingsPatch, type SettingsSaveResult, type UserSettings } from '@shared/api'
import { t } from '@shared/i18n'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { filtersPayload, readFilters } from './accountFilters'
import { failureText } from './failureText'
import { isAnswerLost } from './isAnswerLost'
import { requireHhAccount } from './requireHhAccount'
import { settingsQuery } from './serverQueries'
import { onServerStateEvent } from './serverStateBus'
import { editsOf, UNKNOWN } from './userEdits'

const READ_BACK_MS = 10_000

type SettingKey = keyof SettingsPatch

/** Some of the settings weren't saved. The message is the server's, and may be empty. */
export class SettingsNotSaved extends Error {
  constructor(
    message: string,
    /** Those that the server doesn't hold, as far as is known. It holds the others. */
    readonly unsaved: ReadonlySet<SettingKey>,
  ) {
    super(message)
  }

  /**
   * Returns those of the sent settings that the server holds. One that it may hold has a value that no form has: it stays
   * unsaved until a save succeeds, also if the user undoes the edit.
   */
  heldOf<T extends SettingsPatch>(sent: T): Partial<T> {
    const held = Object.entries(sent)
      .filter(([key]) => uncertain.has(key) || !this.unsaved.has(key as SettingKey))
      .map(([key, value]) => [key, uncertain.has(key) ? UNKNOWN : value])
    return Object.fromEntries(held) as Partial<T>
  }
}

/** Settings that the server may have got from a save that seemed to fail. */
const uncertain = new Set<string>()
// Whoever signs in next reads them first.
onServerStateEvent((event) => {
  if (event === 'session-reset') uncertain.clear()
})

/**
 * Returns what a form has to save: what the user has changed since `before`, and all that is uncertain, because they may
 * have undone it since.
 */
export function settingsToSave<T extends SettingsPatch>(
  before: { [K in keyof T]?: unknown },
  edited: T,
): Partial<T> {
  const edits = editsOf(before, edited)
  const isSent = ([key]: [string, unknown]) => key in edits || uncertain.has(key)
  return Object.fromEntries(Object.entries(edited).filter(isSent)) as Partial<T>
}

/**
 * Saves settings, and rejects unless the server holds them all afterwards. It saves what it accepts even when it refuses
 * a part, and after a lost answer it may have saved everything: the settings are then read to find out.
 *
 * `account` is the HH account whose settings the user sees; needed for whatever belongs to an account, such as filters
 * and wishes. If another one is active by now, nothing is sent, and this rejects with `HhAccountChanged`.
 */
export async function saveSettings(patch: SettingsPatch, account?: number | null): Promise<void> {
  if (account !== undefined) await requireHhAccount(account)
  const sent =
    account && 'selected_resume_url' in patch ? { ...patch, expected_hh_session_id: account } : patch
  let reason: string
  try {
    const answer = (await api.updateSettings(sent)) as SettingsSaveResult | null
    if (!answer || answer.ok) {
      for (const key of Object.keys(patch)) uncertain.delete(key)
      return
    }
    reason = refusalText(answer)
  } catch (failure) {
    if (!isAnswerLost(failure)) throw failure
    reason = failureText(failure, '')
  }
  const unsaved = await findUnsaved(patch)
  if (unsaved.size > 0) throw new SettingsNotSaved(reason, unsaved)
}

function refusalText({ error, reason }: SettingsSaveResult): string {
  return error || (reason === 'no_active_session' ? t('Подключите HH-аккаунт, чтобы сохранить фильтры') : '')
}

async function findUnsaved(patch: SettingsPatch): Promise<Set<SettingKey>> {
  let held: UserSettings | undefined
  settingsQuery.invalidate()
  await waitAtMost(
    READ_BACK_MS,
    settingsQuery.refresh().then((settings) => (held = settings)),
  )
  const keys = Object.keys(patch) as SettingKey[]
  for (const key of keys) {
    if (held) uncertain.delete(key)
    else uncertain.add(key)
  }
  if (!held) return new Set(keys)
  const values = asSent(held)
  return new Set(keys.filter((key) => (patch[key] ?? '') !== (values[key] ?? '')))
}

/** The settings in the form in which a save sends them. */
function asSent(held: UserSettings): SettingsPatch {
  return {
    ...held,
    ...filtersPayload(readFilters(held.filters), { mode: 'ai', text: '' }),
    ...lettersOf(held),
  }
}

const lettersOf = ({ use_cover_letter = false, fixed_cover_letter: text }: UserSettings) => ({
  use_cover_letter,
  fixed_cover_letter: text ?? '',
})
