import type { DashboardSession } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { hhAccountLabel } from './hhIdentity'
import { hhMissingText } from './hhMissingText'

/** Words whether the server can use the active HH account, or null for none. `tone` is for a `StatusDot`. */
export function hhSignInState(session: DashboardSession | null) {
  if (!session) return { tone: 'none', text: hhMissingText(t('{p0} не подключён', { p0: HH_SITE })) } as const
  const name = hhAccountLabel(session.email, session.id)
  return session.is_valid
    ? ({ tone: 'good', text: name } as const)
    : ({ tone: 'warn', text: t('{p0} — сессия истекла', { p0: name }) } as const)
}
