/*
 * Turns the machine codes of stopped and refused runs into texts for the user, and keeps the
 * number of target vacancies within its limits. Two tables map codes to functions that build a
 * text, and one lookup hands them the board's label and key. An unlisted code gives an empty text
 * for a stop, but a general failure text for a refused start. Networking tasks have a table of
 * their own, which borrows some of its texts through `runStartError`.
 */
import { MARKETING_STATS } from '@shared/constants/marketingStats'
import { PLATFORM_LABEL, type PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { rollingWindowHoursLabel } from '@shared/utils/rollingWindowHoursLabel'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/**
 * Shared by the check and the clamp at the end, so a clamped number passes the check.
 */
const MAX_TARGET_VACANCIES = 200

/** A text for each code, which may name the job board. */
type BoardWords = Words<[board: string, platform: PlatformKey]>

const STOP_REASONS: BoardWords = {
  browser_closed: () =>
    t('Окно браузера было закрыто — отклики остановлены. Запусти снова, чтобы продолжить.'),
  sidecar_restarted: () =>
    t('Движок перезапустился, и отклики остановились. Запусти снова, чтобы продолжить.'),
  // Here the sign-in at the job board has expired. Among the refusals, the same code means the
  // app's own account.
  auth_required: (p0) => t('Сессия {p0} истекла — войди заново на Главной и запусти отклики.', { p0 }),
  // Takes the key instead of the label, because the text depends on which board it is.
  daily_limit: (_, platform) => dailyLimit(platform),
  submission_unknown: () =>
    t(
      'Результат отправки не подтверждён. Проверьте эту вакансию в LinkedIn. Повторная автоматическая отправка на этом устройстве заблокирована.',
    ),
  night_pause: (p0) =>
    t(
      'Ночью (23:00–07:00 по местному времени) отклики {p0} не отправляем — так безопаснее для аккаунта. Запусти утром.',
      { p0 },
    ),
  resume_needed: (p0) =>
    t(
      'Не удалось подтвердить выбранное резюме в {p0} — отклики остановлены. Выбери файл резюме в форме запуска и запусти снова.',
      { p0 },
    ),
  // The label appears twice under two placeholder names, so `p1` repeats `p0`.
  platform_restricted: (p0) =>
    t(
      '{p0} ограничил аккаунт или требует проверку — отклики остановлены, запуски на паузе. Открой {p1} в браузере, пройди проверку и войди заново на Главной, чтобы снять паузу.',
      { p0, p1: p0 },
    ),
  // The three pieces go through `t` separately and are joined as they are, so the spaces that end
  // the first two keep the words apart.
  profile_incomplete: (p0) =>
    t('В профиле {p0} не заполнено обязательное поле ', { p0 }) +
    t('(обычно телефон) — без него отклик не отправляется. Добавь его в профиль ') +
    t('и запусти снова.'),
  error: () => t('Запуск остановлен из-за ошибки. Попробуй ещё раз.'),
}

const busy = () => t('Другой запуск ещё освобождает ресурсы. Подожди несколько секунд и попробуй снова.')

const START_REFUSALS: BoardWords = {
  filters_unavailable: () => t('Сохранённые фильтры не загружены. Повтори их загрузку перед запуском.'),
  filters_save_failed: () => t('Не удалось сохранить выбранные фильтры. Повтори попытку — запуск не начат.'),
  run_active: () => t('Запуск уже идёт.'),
  server_run_active: () =>
    t('Отклики уже идут на сервере. Останови серверный запуск или дождись его завершения.'),
  desktop_run_active: () =>
    t('Уже идёт локальный запуск в Zelvora. Открой диспетчер задач и останови его либо дождись завершения.'),
  onboarding_setup_active: () =>
    t('Zelvora сейчас настраивает поиск. Дождись завершения настройки и запусти отклики снова.'),
  skill_test_active: () =>
    t('На сервере идёт тест навыков HH с этим аккаунтом. Дождись его завершения и запусти отклики снова.'),
  run_start_busy: busy,
  run_already_active: busy,
  no_hh_session: (p0) => t('Сначала войди в {p0} на Главной.', { p0 }),
  no_linkedin_session: () => t('Сначала войди в LinkedIn на Главной.'),
  platform_paused: (p0) =>
    t(
      '{p0} на паузе после ограничения аккаунта. Войди заново на Главной, чтобы снять паузу, или дождись её окончания.',
      { p0 },
    ),
  no_avito_session: () => t('Сначала войди в Avito на Главной.'),
  daily_limit: (_, platform) => dailyLimit(platform),
  auth_required: () => t('Сессия Zelvora истекла — войди в аккаунт заново и запусти отклики.'),
  invalid_request: (p0) => t('Движок не принял условия запуска на {p0}. Проверь запрос и фильтры.', { p0 }),
  server_error: () => t('Сервер Zelvora сейчас недоступен — запуск не начат. Попробуй ещё раз через минуту.'),
}

/**
 * Passes the label first and the key second, the order that `BoardWords` declares. A code without
 * an entry must give undefined, because both callers put their fallback after `??`.
 */
const textFor = (table: BoardWords, platform: PlatformKey, code?: string | null) =>
  wordsOf(table, code ?? '', PLATFORM_LABEL[platform], platform)

/** Returns why a run has stopped; empty for a normal end. */
export const stopReasonMessage = (platform: PlatformKey, reason?: string | null): string =>
  textFor(STOP_REASONS, platform, reason) ?? ''

/** Returns the message for a refused start. */
export const runStartError = (platform: PlatformKey, code?: string | null): string =>
  textFor(START_REFUSALS, platform, code) ??
  t('Не удалось запустить отклики на {p0}. Проверь подключение и попробуй ещё раз.', {
    p0: PLATFORM_LABEL[platform],
  })

/**
 * Returns a function, so the text is built when it is needed and not when this module loads. The
 * code should have an entry in `START_REFUSALS`: a misspelt one still compiles and shows the
 * general connection text.
 */
const asForRuns = (code: string) => () => runStartError('linkedin', code)

/** Messages for refused starts of networking tasks, which always run on LinkedIn. */
export const RUN_START_ERROR_RU: Words = {
  run_active: asForRuns('run_active'),
  server_run_active: asForRuns('server_run_active'),
  desktop_run_active: asForRuns('desktop_run_active'),
  onboarding_setup_active: () => t('Zelvora сейчас настраивает поиск. Дождись завершения настройки.'),
  skill_test_active: asForRuns('skill_test_active'),
  run_start_busy: asForRuns('run_start_busy'),
  run_already_active: () => t('Другой запуск ещё не завершился. Подожди несколько секунд и попробуй снова.'),
  no_linkedin_session: () => t('Сначала войди в LinkedIn на главном экране.'),
  platform_paused: asForRuns('platform_paused'),
  no_avito_session: () => t('Сначала войди в Avito на главном экране.'),
  // Doesn't go through `dailyLimit`, so a change of the wording there won't reach networking
  // tasks.
  daily_limit: () => t('Лимит платформы исчерпан.'),
  network: () => t('Нет связи с сервером Zelvora.'),
  auth_required: asForRuns('auth_required'),
  server_error: asForRuns('server_error'),
}

/**
 * Both tables call this, so a limit reads the same whether it ended a run or prevented one. Only
 * HH gets numbers, taken from the shared constants: 200 applications in 24 hours, as the test
 * expects.
 */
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

/**
 * `Number.isInteger` converts nothing, so '15', 3.9 and NaN fail while 1 and 200 pass. It doesn't
 * narrow the type either, hence the casts.
 */
export function isValidTargetVacancies(n: unknown): n is number {
  return Number.isInteger(n) && (n as number) >= 1 && (n as number) <= MAX_TARGET_VACANCIES
}

/** Returns the nearest valid number of vacancies. */
export function clampTargetVacancies(n: unknown): number {
  // Decimals are cut off, so 3.9 becomes 3. 'many' becomes NaN, which `Math.max` and `Math.min`
  // would pass on; `|| 0` replaces it first, and the lower bound then makes it 1.
  return Math.min(Math.max(Math.trunc(Number(n)) || 0, 1), MAX_TARGET_VACANCIES)
}
