import { t } from '@shared/i18n'

/** Names of employers' application systems, by the sidecar's codes. */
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

/** Returns the label of a vacancy whose form the user has to fill in on the employer's site; null for others. */
export function manualSubmitLabel(reason: unknown, ats?: unknown): string | null {
  if (reason !== 'needs_manual') return null
  const p0 = atsTitle(ats)
  return p0 ? t('{p0}: подать вручную', { p0 }) : t('Внешняя форма: подать вручную')
}
