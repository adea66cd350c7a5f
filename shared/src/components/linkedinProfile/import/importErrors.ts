/*
 * Turns error codes from building a draft, reading the HH resume and changing the LinkedIn profile
 * into texts for the user. Each exported function looks in its own table first and then falls back
 * to a wider one or a general sentence; profileErrorText alone may return undefined, which its
 * callers have to handle. The table entries are functions, so t() runs when a message is needed
 * and not when the module loads.
 */
import { LINKEDIN_TOOL_ERRORS } from '@shared/components/linkedinProfile/toolErrors'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { operationErrorText } from '@shared/lib/apiErrors'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const aiFailed = () => t('AI не справился с разбором резюме. Попробуй ещё раз через минуту.')
const BUILD_ERRORS: Words = {
  /** The page puts a link to the vacancies there. */
  resume_too_short: () =>
    t('Резюме слишком короткое или пустое. Заполни его на HH или загрузи PDF на странице {link}.'),
  ai_failed: aiFailed,
  // useProfileDraft also uses this code without asking the server, when the address names a draft
  // but its id is unusable, such as builder_run=0.
  builder_draft_missing: () =>
    t('Черновик не найден. Вернись в конструктор, сохрани его и попробуй ещё раз.'),
  builder_draft_invalid: () => t('В черновике есть ошибки. Исправь их в конструкторе и сохрани изменения.'),
}

/** Why the resume couldn't be read on HH. */
const RESUME_ERRORS: Words = {
  // Also the default of resumeErrorText, for an answer that has neither text nor an error code.
  empty: () => t('С HH пришёл пустой текст — проверь, что выбранное резюме заполнено.'),
  no_hh_session: () => t('Сначала войди в {p0} на Главной — тогда прочитаем твоё резюме.', { p0: HH_SITE }),
  auth_required: () => t('Сессия {p0} истекла — войди заново на Главной.', { p0: HH_SITE }),
  run_active: LINKEDIN_TOOL_ERRORS.run_active,
  // useProfileDraft also reports this code when the call that pulls the resume throws.
  network: () => t('Не удалось связаться с HH. Проверь подключение и попробуй ещё раз.'),
  not_ready: LINKEDIN_TOOL_ERRORS.not_ready,
}

/**
 * The shared codes are spread first, so an entry added below would replace a shared one of the
 * same name.
 */
const PROFILE_ERRORS: Words = {
  ...LINKEDIN_TOOL_ERRORS,
  no_linkedin_session: () => t('Сначала войди в LinkedIn на Главной — тогда покажем, что заменим в профиле.'),
}

/**
 * Holds only the codes peculiar to adding entries. Others, such as run_active, are found through
 * profileErrorText.
 */
const ENTRY_ERRORS: Words = {
  existing_unreadable: () =>
    t(
      'Не удалось прочитать, что уже есть в профиле, — записывать не стали, чтобы не наплодить дубликатов. Попробуй ещё раз через минуту.',
    ),
  governor_blocked: () =>
    t('Упёрлись в дневной лимит правок профиля. Что успели — записано, остальное допишем завтра.'),
  experience_dom_changed: () => t('LinkedIn изменил форму добавления опыта — дальше не пошли.'),
  education_dom_changed: () => t('LinkedIn изменил форму добавления образования — дальше не пошли.'),
  languages_dom_changed: () => t('LinkedIn изменил форму добавления языка — дальше не пошли.'),
}

/** For a draft whose outcome the server knows, although this window never got it. */
export const buildOperationText = (code?: string) =>
  operationErrorText(code, {
    operation_already_consumed: t(
      'Разбор резюме уже выполнен, но ответ не дошёл до этой вкладки. Повтор не поможет — напиши в поддержку, мы проверим.',
    ),
  })

/**
 * The order matters: aiFailed() answers every code, so it has to come last.
 */
export const buildErrorText = (code: string) =>
  wordsOf(BUILD_ERRORS, code) ?? buildOperationText(code) ?? aiFailed()

/**
 * The default applies only to undefined. An unlisted code gets the sentence about the stored
 * resume, which matches the empty text that the caller then sends to the server.
 */
export const resumeErrorText = (code = 'empty') =>
  wordsOf(RESUME_ERRORS, code) ?? t('Не удалось прочитать резюме с HH — возьмём загруженное на сервере.')

/** Undefined when there is nothing that the user could do about it. */
export const profileErrorText = (code = '') => wordsOf(PROFILE_ERRORS, code)

/** Why entries couldn't be added to the profile. */
export const addingErrorText = (code = 'network') =>
  wordsOf(ENTRY_ERRORS, code) ?? profileErrorText(code) ?? t('Не удалось дописать записи в профиль.')
