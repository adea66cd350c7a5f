import type { SidecarTask } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'

/** What a task was created with. Some sidecars put it straight into the payload. */
export function taskParams({ payload }: SidecarTask): Record<string, unknown> {
  const { params } = payload
  return typeof params === 'object' && params ? (params as Record<string, unknown>) : payload
}

/** The value when it is a text that says something, unchanged. */
export function writtenText(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() !== '' ? value : undefined
}

/** The name of a networking task: sending invites, or looking for recruiters of some company or role. */
export function networkingTitle(task: SidecarTask): string {
  const { mode, company, role } = taskParams(task)
  if (mode === 'execute') return t('Отправка инвайтов')
  const scope = [company, role].filter(writtenText).join(' / ')
  return scope ? t('Поиск рекрутёров · {p0}', { p0: scope }) : t('Поиск рекрутёров')
}
