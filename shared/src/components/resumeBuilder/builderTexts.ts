/*
 * Turns the server's error codes and the paths of invalid draft fields into Russian messages for
 * the user. Codes are looked up in one table of functions. A path goes through `draftErrorText`,
 * which tries the most exact text first: a special one for two date errors, then one for the field
 * of a numbered job or school, then one for the section, and finally a general request to check
 * the draft. All texts are functions, so `t` runs when a message is needed and not when the module
 * loads.
 */
import type { ResumeBuilderDraftError } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/**
 * Fills the {p0} in the messages that send the user to the site.
 */
const site = { p0: HH_SITE }

/** Messages for the server's error codes, from requests and from failed publications. */
export const ERROR_RU: Words = {
  feature_disabled: () => t('Конструктор резюме пока недоступен.'),
  operation_in_progress: () => t('AI ещё обрабатывает этот запрос. Подожди немного и повтори действие.'),
  operation_busy: () => t('AI ещё обрабатывает другой запрос этого резюме. Дождись ответа.'),
  operation_conflict: () => t('Этот запрос уже отправлен с другим содержимым. Обнови страницу.'),
  operation_interrupted: () =>
    t('Ответ прошлого запроса не подтверждён. Проверь резюме перед новой попыткой.'),
  run_changed: () =>
    t('Резюме изменилось во время ответа AI. Обнови страницу, чтобы продолжить с сохранёнными правками.'),
  // The 60 is part of the sentence and not a parameter, so the text has to be edited, along with
  // its translations, if the limit changes. The same goes for the 20 in `resume_limit_reached`.
  provider_attempt_limit: () =>
    t(
      'Лимит 60 AI-попыток для этого прогона исчерпан, включая повторы и резервные модели. Сохранённый черновик можно править вручную. Для продолжения с AI начни новый прогон.',
    ),
  provider_budget_unknown: () =>
    t(
      'Этот прогон создан до учёта AI-попыток. Сохранённый черновик можно править вручную. Для продолжения с AI начни новый прогон.',
    ),
  ai_failed: () => t('AI не справился с ответом. Попробуй ещё раз через минуту.'),
  draft_invalid: () => t('В черновике есть ошибки — проверь выделенные поля.'),
  turn_limit: () => t('Вопросов достаточно — собираем черновик.'),
  run_finished: () => t('Этот прогон уже завершён. Начни новый.'),
  run_not_found: () => t('Прогон не найден. Начни новый.'),
  hh_session_required: () => hhMissingText(t('Сначала подключи аккаунт HH.')),
  run_conflict: () => t('Сейчас идёт другой запуск (отклики или настройка). Дождись завершения.'),
  draft_missing: () => t('Сначала собери черновик.'),
  education_unconfirmed: () =>
    t(
      'Проверь уровень образования в черновике и отметь «Уровень указан верно» для каждого учебного заведения.',
    ),
  start_failed: () => t('Не удалось запустить публикацию. Попробуй позже.'),
  resume_limit_reached: () => t('На HH уже 20 резюме — удали лишнее и попробуй снова.'),
  profile_incomplete: () =>
    t('В профиле HH не заполнены обязательные поля (ФИО или телефон) — дозаполни на {p0}.', site),
  wizard_unknown_screen: () =>
    t(
      'HH показал незнакомый экран — мы остановились, чтобы ничего не сломать. Попробуй позже или доделай на {p0}.',
      site,
    ),
  publish_unconfirmed: () => t('HH не подтвердил публикацию. Проверь список резюме на {p0}.', site),
  session_expired: () => t('Сессия HH истекла — войди заново.'),
  hh_blocked: () => t('HH попросил проверку. Попробуй позже.'),
  timeout: () => t('Публикация заняла слишком долго и была остановлена. Попробуй ещё раз.'),
  crashed: () => t('Что-то пошло не так на нашей стороне. Попробуй ещё раз.'),
  superseded: () => t('Начат новый прогон.'),
  suggest_limit: () => t('Лимит «Додумать» на этот прогон исчерпан — дальше своими словами.'),
}

/**
 * `p0` is the entry's number as the user counts, from 1.
 */
type EntryText = (entry: { p0: number }) => string

/**
 * The keys are the third part of an error's path, so they must match the field names of the
 * draft's jobs. A field without a key here gets the general message.
 */
const EXPERIENCE: Readonly<Record<string, EntryText>> = {
  company: (entry) => t('Место работы {p0}: укажи компанию.', entry),
  position: (entry) => t('Место работы {p0}: укажи должность.', entry),
  start: (entry) => t('Место работы {p0}: проверь дату начала.', entry),
  end: (entry) => t('Место работы {p0}: проверь дату окончания.', entry),
  description: (entry) => t('Место работы {p0}: проверь описание.', entry),
}

/**
 * Has no key for `level_confirmed`; an error there ends at the general message too.
 */
const EDUCATION: Readonly<Record<string, EntryText>> = {
  institution: (entry) => t('Образование {p0}: укажи учебное заведение.', entry),
  faculty: (entry) => t('Образование {p0}: проверь факультет.', entry),
  year: (entry) => t('Образование {p0}: проверь год окончания.', entry),
  level: (entry) => t('Образование {p0}: выбери уровень образования.', entry),
}

/**
 * For errors whose path starts with one of these names. Jobs and schools are absent, so a path
 * that names the list but no entry falls through to the general message.
 */
const SECTIONS: Words = {
  title: () => t('Укажи желаемую должность.'),
  salary: () => t('Проверь желаемую зарплату.'),
  skills: () => t('Проверь навыки.'),
  about: () => t('Проверь раздел «О себе».'),
  personal: () => t('Проверь личные данные: город, дату рождения и пол.'),
}

/**
 * Returns the message for an invalid field of the draft. `loc` is the field's path, for example
 * "experience.1.start.month".
 */
export function draftErrorText({ loc, type }: ResumeBuilderDraftError): string {
  // Deeper parts are dropped: "experience.1.start.month" gives "experience", "1" and "start", so
  // month and year share the text for the whole date. Missing parts become empty strings.
  const [section = '', index = '', field = ''] = loc.split('.')
  // Paths count from 0 and messages from 1, so "1" becomes 2. That leaves 0 free to mean that the
  // path has no index, and the checks below can simply test `entry.p0`.
  const entry = { p0: /^\d+$/.test(index) ? Number(index) + 1 : 0 }
  if (section === 'experience' && entry.p0) {
    // These two come before the table because its texts only ask to check the date, while the
    // error's type tells what is wrong with it. For "experience.0.end" with `end_before_start`,
    // the message says that job 1 ends before it starts.
    if (field === 'start' && type === 'start_in_future')
      return t('Место работы {p0}: дата начала в будущем.', entry)
    if (field === 'end' && type === 'end_before_start')
      return t('Место работы {p0}: окончание раньше начала.', entry)
  }
  // Undefined for sections such as "title" or "skills", which have no numbered entries.
  const texts = { experience: EXPERIENCE, education: EDUCATION }[section]
  // `hasOwn` keeps a field called "constructor", say, from finding an inherited function and
  // calling it as a text.
  const entryText = texts && Object.hasOwn(texts, field) && entry.p0 ? texts[field]?.(entry) : undefined
  return entryText ?? wordsOf(SECTIONS, section) ?? t('Проверь поля черновика.')
}
