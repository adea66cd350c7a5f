import { MARKETING_STATS } from '@shared/constants/marketingStats'
import { PLATFORM_LABEL, type PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { rollingWindowHoursLabel } from '@shared/utils/rollingWindowHoursLabel'

const MAX_TARGET_VACANCIES = 200

/** Returns why a run has stopped; empty for a normal end. */
export function stopReasonMessage(platform: PlatformKey, reason?: string | null): string {
  const p0 = PLATFORM_LABEL[platform]
  switch (reason) {
    case 'browser_closed':
      return t('Окно браузера было закрыто — отклики остановлены. Запусти снова, чтобы продолжить.')
    case 'auth_required':
      return t('Сессия {p0} истекла — войди заново на Главной и запусти отклики.', { p0 })
    case 'daily_limit':
      return dailyLimit(platform)
    case 'submission_unknown':
      return t(
        'Результат отправки не подтверждён. Проверьте эту вакансию в LinkedIn. Повторная автоматическая отправка на этом устройстве заблокирована.',
      )
    case 'night_pause':
      return t(
        'Ночью (23:00–07:00 по местному времени) отклики {p0} не отправляем — так безопаснее для аккаунта. Запусти утром.',
        { p0 },
      )
    case 'resume_needed':
      return t(
        'Не удалось подтвердить выбранное резюме в {p0} — отклики остановлены. Выбери файл резюме в форме запуска и запусти снова.',
        { p0 },
      )
    case 'platform_restricted':
      return t(
        '{p0} ограничил аккаунт или требует проверку — отклики остановлены, запуски на паузе. Открой {p1} в браузере, пройди проверку и войди заново на Главной, чтобы снять паузу.',
        { p0, p1: p0 },
      )
    case 'profile_incomplete':
      return (
        t('В профиле {p0} не заполнено обязательное поле ', { p0 }) +
        t('(обычно телефон) — без него отклик не отправляется. Добавь его в профиль ') +
        t('и запусти снова.')
      )
    case 'error':
      return t('Запуск остановлен из-за ошибки. Попробуй ещё раз.')
    default:
      return ''
  }
}

/** Returns the message for a refused start. */
export function runStartError(platform: PlatformKey, code?: string | null): string {
  const p0 = PLATFORM_LABEL[platform]
  switch (code) {
    case 'filters_unavailable':
      return t('Сохранённые фильтры не загружены. Повтори их загрузку перед запуском.')
    case 'filters_save_failed':
      return t('Не удалось сохранить выбранные фильтры. Повтори попытку — запуск не начат.')
    case 'run_active':
      return t('Запуск уже идёт.')
    case 'server_run_active':
      return t('Отклики уже идут на сервере. Останови серверный запуск или дождись его завершения.')
    case 'desktop_run_active':
      return t(
        'Уже идёт локальный запуск в Zelvora. Открой диспетчер задач и останови его либо дождись завершения.',
      )
    case 'onboarding_setup_active':
      return t('Zelvora сейчас настраивает поиск. Дождись завершения настройки и запусти отклики снова.')
    case 'skill_test_active':
      return t(
        'На сервере идёт тест навыков HH с этим аккаунтом. Дождись его завершения и запусти отклики снова.',
      )
    case 'run_start_busy':
    case 'run_already_active':
      return t('Другой запуск ещё освобождает ресурсы. Подожди несколько секунд и попробуй снова.')
    case 'no_hh_session':
      return t('Сначала войди в {p0} на Главной.', { p0 })
    case 'no_linkedin_session':
      return t('Сначала войди в LinkedIn на Главной.')
    case 'platform_paused':
      return t(
        '{p0} на паузе после ограничения аккаунта. Войди заново на Главной, чтобы снять паузу, или дождись её окончания.',
        { p0 },
      )
    case 'no_avito_session':
      return t('Сначала войди в Avito на Главной.')
    case 'daily_limit':
      return dailyLimit(platform)
    case 'auth_required':
      return t('Сессия Zelvora истекла — войди в аккаунт заново и запусти отклики.')
    case 'invalid_request':
      return t('Движок не принял условия запуска на {p0}. Проверь запрос и фильтры.', { p0 })
    case 'server_error':
      return t('Сервер Zelvora сейчас недоступен — запуск не начат. Попробуй ещё раз через минуту.')
    default:
      return t('Не удалось запустить отклики на {p0}. Проверь подключение и попробуй ещё раз.', { p0 })
  }
}

function dailyLimit(platform: PlatformKey): string {
  if (platform !== 'hh') return t('Дневной лимит платформы исчерпан.')
  return t(
    'Лимит Zelvora на этом HH-аккаунте исчерпан: {p0} откликов за {p1}. У другого аккаунта свой лимит.',
    {
      p0: MARKETING_STATS.premiumRollingLimit,
      p1: rollingWindowHoursLabel(MARKETING_STATS.premiumRollingHours),
    },
  )
}

/** Messages for refused starts of networking tasks, which always run on LinkedIn. */
export const RUN_START_ERROR_RU: Readonly<Partial<Record<string, string>>> = {
  get run_active() {
    return runStartError('linkedin', 'run_active')
  },
  get server_run_active() {
    return runStartError('linkedin', 'server_run_active')
  },
  get desktop_run_active() {
    return runStartError('linkedin', 'desktop_run_active')
  },
  get onboarding_setup_active() {
    return t('Zelvora сейчас настраивает поиск. Дождись завершения настройки.')
  },
  get skill_test_active() {
    return runStartError('hh', 'skill_test_active')
  },
  get run_start_busy() {
    return runStartError('linkedin', 'run_start_busy')
  },
  get run_already_active() {
    return t('Другой запуск ещё не завершился. Подожди несколько секунд и попробуй снова.')
  },
  get no_linkedin_session() {
    return t('Сначала войди в LinkedIn на главном экране.')
  },
  get platform_paused() {
    return runStartError('linkedin', 'platform_paused')
  },
  get no_avito_session() {
    return t('Сначала войди в Avito на главном экране.')
  },
  get daily_limit() {
    return t('Лимит платформы исчерпан.')
  },
  get network() {
    return t('Нет связи с сервером Zelvora.')
  },
  get auth_required() {
    return runStartError('linkedin', 'auth_required')
  },
  get server_error() {
    return runStartError('linkedin', 'server_error')
  },
}

export function isValidTargetVacancies(n: unknown): n is number {
  return Number.isInteger(n) && (n as number) >= 1 && (n as number) <= MAX_TARGET_VACANCIES
}

/** Returns the nearest valid number of vacancies. */
export function clampTargetVacancies(n: unknown): number {
  return Math.min(Math.max(Math.trunc(Number(n)) || 0, 1), MAX_TARGET_VACANCIES)
}
