/*
 * Turns the codes that the sidecar sends for states, steps and reasons into Russian texts for task
 * cards. The tables hold functions, so a text is translated when it is looked up and not when the
 * module loads. A code goes through explainCode, which treats an expired session apart and shows
 * an unknown code as it is. The list of sign-in codes serves another purpose: it decides which
 * page a task leads to.
 */
import type { PlatformKey } from '@/lib/SidecarClient'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/**
 * Keyed by the state of a task. stateLabel also falls back to this table for a step that the
 * engine table lacks, such as "queued".
 */
export const STATE_LABEL: Words = {
  queued: () => t('В очереди'),
  pending: () => t('В очереди'),
  starting: () => t('Запускается'),
  running: () => t('Выполняется'),
  needs_attention: () => t('Нужно действие'),
  attention: () => t('Нужно действие'),
  cancelling: () => t('Останавливается'),
  completed: () => t('Завершена'),
  failed: () => t('Ошибка'),
  cancelled: () => t('Отменена'),
  interrupted: () => t('Прервана'),
}

/** Labels of the steps within a state. */
export const ENGINE_STATE_LABEL: Words = {
  // stateLabel searches this table before STATE_LABEL, so for a code in both, such as "running",
  // the text here is the one shown for a step.
  running: () => t('Выполняется'),
  starting: () => t('Запускается'),
  captcha: () => t('Ожидает решения капчи'),
  manual_submit: () => t('Нужно действие'),
  done: () => t('Завершена'),
  error: () => t('Ошибка'),
  finishing: () => t('Завершается'),
}

/** Reasons for which a task waits or has stopped. */
export const TASK_CODE_RU: Words = {
  // The keys arrive as a waiting reason, as an error or as the type of an attention, so a text has
  // to read well in each of these places.
  quota_capacity: () => t('Лимит параллельных задач занят — запустим автоматически.'),
  server_run_active: () => t('На сервере уже идут отклики — задача запустится после их завершения.'),
  desktop_run_active: () =>
    t('В другом окне Zelvora уже идёт локальный запуск — задача продолжится после его завершения.'),
  onboarding_setup_active: () =>
    t('Zelvora настраивает поиск — задача запустится после завершения настройки.'),
  skill_test_active: () => t('На сервере идёт тест навыков HH — задача запустится после его завершения.'),
  run_start_busy: () => t('Другой запуск ещё освобождает ресурсы — повторим автоматически.'),
  run_already_active: () => t('Другой запуск ещё не завершился — повторим автоматически.'),
  local_resource_busy: () => t('Браузер занят другим действием — задача ждёт освобождения.'),
  platform_lane_busy: () => t('LinkedIn занят другой задачей — эта задача ждёт своей очереди.'),
  // This text names the home page, and pageOf leads there because the code is also in
  // SIGN_IN_CODES. A new code that asks for a sign-in to a job board belongs in both.
  account_missing: () => t('Подключённый аккаунт больше недоступен — войди заново.'),
  no_linkedin_session: () => t('Сначала войди в LinkedIn на главном экране.'),
  // This concerns the account of the app and not a job board, so the code is not in SIGN_IN_CODES
  // and the task keeps its own page.
  zelvora_auth_required: () =>
    t(
      'Нужно заново войти в Zelvora: нажми «Выйти» в меню и выполни вход. Затем нажми «Повторить» у этой задачи. Анкета и резюме сохранены.',
    ),
  linkedin_apply_failed: () => t('Не удалось отправить отклик. Причина указана в результатах по вакансии.'),
  browser_closed: () => t('Рабочее окно браузера было закрыто. Можно повторить задачу.'),
  submission_unknown: () =>
    t(
      'Результат отправки не подтверждён. Откройте эту вакансию в LinkedIn; автоматическая повторная отправка заблокирована.',
    ),
  platform_restricted: () =>
    t(
      'Площадка ограничила аккаунт или требует проверку — отклики остановлены, запуски на паузе. Пройди проверку в браузере и войди заново на главном экране.',
    ),
  night_pause: () =>
    t('Ночью (23:00–07:00 по местному времени) отклики LinkedIn не отправляем. Запусти задачу утром.'),
  // isRecoverable compares with this same code to find the runs that can go on with another file.
  resume_needed: () =>
    t('Не удалось подтвердить выбранное резюме. Выбери новый файл и подтверди восстановление этой задачи.'),
  platform_paused: () =>
    t(
      'Площадка на паузе после ограничения аккаунта. Войди заново на главном экране, чтобы снять паузу, или дождись её окончания.',
    ),
  profile_incomplete: () => t('Заполни обязательные поля профиля на площадке и повтори задачу.'),
  no_resume: () => t('Добавь резюме перед запуском этой задачи.'),
  run_lost_lock: () => t('Связь с запуском потеряна — задачу можно повторить.'),
  sidecar_restarted: () => t('Приложение было перезапущено — задачу можно повторить.'),
  sidecar_stopped: () => t('Локальный движок был остановлен — задачу можно повторить.'),
  network: () => t('Нет связи с сервером Zelvora. Проверь интернет и повтори.'),
  daily_limit: () => t('Лимит площадки исчерпан.'),
  error: () => t('Задача остановилась из-за ошибки. Попробуй повторить.'),
}

/** Reasons that end when the user signs in to the job board, which they do on the home page. */
export const SIGN_IN_CODES: readonly unknown[] = [
  'auth_required',
  'account_missing',
  'no_linkedin_session',
  'platform_restricted',
  'platform_paused',
]

/** Returns the explanation of a code, or the code itself when there is none. */
export function explainCode(platform: PlatformKey, code?: string | null): string {
  // An empty result lets callers try the next source with `||`, as issueOf does with the waiting
  // reason and then the error.
  if (!code) return ''
  // Not in the table, because its text needs the name of the platform and the functions there take
  // no arguments.
  if (code === 'auth_required') {
    return t('Сессия {p0} истекла — войди заново на главном экране.', { p0: PLATFORM_LABEL[platform] })
  }
  // An unknown code stays visible instead of leaving an empty line. That includes names which
  // every object inherits: "constructor" comes back as "constructor".
  return wordsOf(TASK_CODE_RU, code) ?? code
}
