import type { ApplicationRecord } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/** What the user has to do on HH to finish an application that stopped before it was sent. */
export interface ManualAction {
  kind: ManualActionKind
  title: string
  description: string
  ctaLabel: string
  /** HH's own response form. */
  url: string
}

type ManualActionKind = 'hh_form' | 'resume_visibility' | 'profile_data' | 'questions' | 'resume_selection'

interface Rule {
  kind: ManualActionKind
  /** What the worker that applies writes as its reason, in lower case. */
  phrases: readonly string[]
  title: () => string
  description: () => string[]
  ctaLabel: () => string
}

/** The first rule that fits applies. */
const RULES: readonly Rule[] = [
  {
    kind: 'hh_form',
    phrases: ['hh response form needs manual completion'],
    title: () => t('HH показал новую форму отклика'),
    description: () => [
      t('Zelvora безопасно остановился перед отправкой: форма содержит новое '),
      t('или незаполненное поле. Мы уже получили технический сигнал. '),
      t('Откройте форму и завершите этот отклик вручную.'),
    ],
    ctaLabel: () => t('Завершить на HH'),
  },
  {
    kind: 'resume_visibility',
    phrases: [
      'change-resume-visibility-denied',
      'resume-visibility',
      'visibility_gate',
      'видимость резюме',
      'резюме скрыто от этого работодателя',
    ],
    title: () => t('Нужно выбрать видимость резюме на HH'),
    description: () => [
      t('HH не отправил отклик: это резюме скрыто от работодателя. '),
      t('Откройте форму и сами выберите подходящую видимость или другое резюме.'),
    ],
    ctaLabel: () => t('Открыть форму на HH'),
  },
  {
    kind: 'profile_data',
    phrases: ['hh requires additional profile data'],
    title: () => t('Нужно дополнить профиль на HH'),
    description: () => [
      t('HH просит заполнить данные профиля перед отправкой отклика. '),
      t('Откройте форму, добавьте недостающие данные и отправьте её.'),
    ],
    ctaLabel: () => t('Заполнить на HH'),
  },
  {
    kind: 'questions',
    phrases: ['required questions', 'form validation:'],
    title: () => t('Нужно пройти тест работодателя'),
    description: () => [
      t('Автоотклик не отправлен: работодатель просит ответить на обязательные '),
      t('вопросы — иногда HH показывает их как «антиспам-тест». '),
      t('Откройте форму и завершите отклик вручную.'),
    ],
    ctaLabel: () => t('Пройти тест на HH'),
  },
  {
    kind: 'resume_selection',
    phrases: ['configured resume could not be selected'],
    title: () => t('Нужно проверить отклик на HH'),
    description: () => [
      t('Zelvora не смог подтвердить выбранное резюме. Откройте форму, '),
      t('проверьте резюме и завершите отклик, если он ещё не отправлен.'),
    ],
    ctaLabel: () => t('Проверить на HH'),
  },
]

/** The vacancy's number on HH. Older records have it only in their address. */
export function hhVacancyId({ vacancy_id: id, vacancy_url }: ApplicationRecord): string | undefined {
  const text = String(id ?? '').trim()
  if (/^\d+$/.test(text)) return text
  const url = vacancy_url ?? ''
  return /\/vacancy\/(\d+)/i.exec(url)?.[1] ?? /[?&]vacancyId=(\d+)(?=&|#|$)/i.exec(url)?.[1]
}

/** HH's response form for the vacancy; null when its number isn't known. */
export function responseFormUrl(record: ApplicationRecord): string | null {
  const id = hhVacancyId(record)
  return id ? `https://${HH_SITE}/applicant/vacancy_response?vacancyId=${id}&hhtmFrom=vacancy` : null
}

/** Identifies the vacancy, whatever the attempt. */
export function applicationKey(record: ApplicationRecord): string {
  const id = hhVacancyId(record)
  return id ? `hh:${id}` : `url:${record.vacancy_url ?? ''}`
}

/** Identifies one attempt. */
export function manualActionReminderKey(record: ApplicationRecord): string {
  const vacancy = hhVacancyId(record) || record.vacancy_url || 'unknown'
  return `${vacancy}|${record.applied_at ?? ''}`
}

/** 0 for a time that can't be read. */
export function appliedAtMs({ applied_at: at }: ApplicationRecord): number {
  return Date.parse(at ?? '') || 0
}

export function manualActionForApplication(record: ApplicationRecord): ManualAction | undefined {
  if (record.status !== 'skipped' && record.status !== 'error') return undefined
  if (record.platform && record.platform !== 'hh') return undefined
  const url = responseFormUrl(record)
  const reason = record.cover_letter?.toLowerCase() ?? ''
  const rule = RULES.find(({ phrases }) => phrases.some((phrase) => reason.includes(phrase)))
  if (!url || !rule) return undefined
  return {
    kind: rule.kind,
    title: rule.title(),
    description: rule.description().join(''),
    ctaLabel: rule.ctaLabel(),
    url,
  }
}

/**
 * The steps that are still open, the newest first. Only the latest attempt at a vacancy counts, so one that was sent
 * closes the steps of the earlier ones.
 */
export function pendingManualApplicationActions(
  records: readonly ApplicationRecord[],
): { item: ApplicationRecord; action: ManualAction }[] {
  const latest = new Map<string, ApplicationRecord>()
  for (const record of records) {
    const key = applicationKey(record)
    const other = latest.get(key)
    if (!other || appliedAtMs(record) > appliedAtMs(other)) latest.set(key, record)
  }
  return records
    .filter((record) => latest.get(applicationKey(record)) === record)
    .sort((a, b) => appliedAtMs(b) - appliedAtMs(a))
    .flatMap((item) => {
      const action = manualActionForApplication(item)
      return action ? [{ item, action }] : []
    })
}

/** What a usage event tells about a step: numbers only, no texts of the vacancy or the user. */
export function manualActionEventMetadata(
  record: ApplicationRecord,
  { kind }: ManualAction,
  source: string,
): string {
  return [
    source,
    kind,
    `vacancy=${hhVacancyId(record) ?? 'unknown'}`,
    `application=${record.id || 'none'}`,
    `radar=${record.radar_id || 'none'}`,
  ].join('|')
}
