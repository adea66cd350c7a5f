import { t } from '@shared/i18n'
import { isRecord } from '@shared/utils/isRecord'
import { applicationUrl } from './linkedinAnswers'
import type { SidecarTask } from './SidecarClient'

/** Returns the parameters of a task. Some sidecars put them directly into the payload. */
export function taskParams({ payload }: SidecarTask): Record<string, unknown> {
  const { params } = payload
  return typeof params === 'object' && params ? (params as Record<string, unknown>) : payload
}

/** Returns the value if it is a text that isn't blank. */
function writtenText(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() !== '' ? value : undefined
}

/** Returns the query of a task. For the link of a single vacancy, returns its title once that is known. */
export function searchText(task: SidecarTask): string | undefined {
  const query = writtenText(taskParams(task).query)
  const results = applicationUrl(query) && task.result?.vacancy_results
  const [vacancy] = Array.isArray(results) ? (results as unknown[]) : []
  return (isRecord(vacancy) && writtenText(vacancy.title)) || query
}

/** Returns the title of a networking task: sending invitations, or finding recruiters by company or role. */
export function networkingTitle(task: SidecarTask): string {
  const { mode, company, role } = taskParams(task)
  if (mode === 'execute') return t('Отправка инвайтов')
  const scope = [company, role].filter(writtenText).join(' / ')
  return scope ? t('Поиск рекрутёров · {p0}', { p0: scope }) : t('Поиск рекрутёров')
}
