/*
 * Defines the window's shared queries and ties them to the events of the server state bus.
 * Importing the module is enough to subscribe. When the session or the account changes, data is
 * dropped, since it belongs to someone else; after a mere change it is only marked as stale and
 * stays visible until the next read.
 */
import { api, type UserSettings } from '@shared/api'
import {
  hydrateInterfaceLanguage,
  interfaceLanguageRevision,
  invalidateInterfaceLanguageRead,
} from '@shared/i18n'
import { readNamingAccount } from './activeHhAccount'
import { createServerQuery, resetServerQueries } from './serverQuery'
import { onServerStateEvent } from './serverStateBus'

const DASHBOARD_STALE_MS = 15_000
const SETTINGS_STALE_MS = 60_000
/** Short, because the catalogue shows which AI providers work at the moment. */
const MODELS_STALE_MS = 15_000

export const dashboardQuery = createServerQuery('dashboard', api.getDashboard, DASHBOARD_STALE_MS)
export const settingsQuery = createServerQuery('settings', readSettings, SETTINGS_STALE_MS)
export const resumesQuery = createServerQuery('resumes', () => api.getResumes(), SETTINGS_STALE_MS)
export const modelsQuery = createServerQuery('models', api.getModels, MODELS_STALE_MS)

/** Also switches to the interface language that is saved in the settings. */
async function readSettings(): Promise<UserSettings> {
  // Taken before the request, so that an answer from before a language change or a reset can be
  // told from a current one.
  const revision = interfaceLanguageRevision()
  const settings = await readNamingAccount(api.getSettings, ({ hh_session_id: id }) => id)
  // Neither awaited nor allowed to fail the read: the settings are returned even if the language
  // can't be switched.
  hydrateInterfaceLanguage(settings.interface_language, revision).catch(() => {})
  return settings
}

onServerStateEvent((event) => {
  switch (event) {
    case 'session-reset':
    case 'hh-session-switched':
      invalidateInterfaceLanguageRead()
      resetServerQueries()
      break
    case 'settings-mutated':
      settingsQuery.invalidate()
      dashboardQuery.invalidate()
      break
    case 'llm-provider-mutated':
      modelsQuery.invalidate()
  }
})
