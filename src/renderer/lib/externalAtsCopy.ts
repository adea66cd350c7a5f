import { t } from '@shared/i18n'

/** The names of employers' application systems, by the sidecar's codes. */
export const ATS_TITLES: Readonly<Record<string, string>> = {
  workday: 'Workday',
  greenhouse: 'Greenhouse',
  lever: 'Lever',
}

export function atsTitle(ats: unknown): string | null {
  if (typeof ats !== 'string') return null
  const code = ats.trim().toLowerCase()
  return Object.hasOwn(ATS_TITLES, code) ? (ATS_TITLES[code] ?? null) : null
}

/** What stands at a vacancy whose form on the employer's site the user has to fill in; null at any other. */
export function manualSubmitLabel(reason: unknown, ats?: unknown): string | null {
  if (reason !== 'needs_manual') return null
  const p0 = atsTitle(ats)
  return p0 ? t('{p0}: подать вручную', { p0 }) : t('Внешняя форма: подать вручную')
}
