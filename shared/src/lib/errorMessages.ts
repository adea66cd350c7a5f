/*
 * Turns the reason that the worker gives for a failed or skipped application into an explanation
 * for the user. The reason is trimmed and passed through an ordered list of rules, and the first
 * rule that matches supplies the text. Rules compare by exact code, by the beginning of the reason
 * or by a phrase anywhere in it. A reason that no rule knows comes back as it was, so a text that
 * already explains itself can pass through.
 */
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

interface Rule {
  /**
   * Gets the reason without outer spaces but with its case kept.
   */
  matches: (reason: string) => boolean
  /** A function, so that the text follows the interface language. */
  text: () => string
}

/**
 * For bare codes. The whole reason must be equal, so "apply_failed" matches and "apply_failed:
 * detail" doesn't.
 */
const is = (code: string) => (reason: string) => reason === code
/**
 * For sentences that may go on with details, such as "HH apply HTTP 502". The case of the letters
 * counts, and one matching prefix is enough.
 */
const starts =
  (...prefixes: string[]) =>
  (reason: string) =>
    prefixes.some((prefix) => reason.startsWith(prefix))
/**
 * Only the reason is put in lower case, so the phrases must be written in lower case or they can
 * never match. "Error: Resume-Visibility" thus contains "resume-visibility".
 */
const mentions =
  (...phrases: string[]) =>
  (reason: string) =>
    phrases.some((phrase) => reason.toLowerCase().includes(phrase))

/**
 * The parameters shared by the texts that name the site. `{p0}` may occur several times in one
 * text.
 */
const site = { p0: HH_SITE }

/** The label of the button in the history that repeats all failed applications. Some explanations name it. */
export const retryErrorsLabel = () => t('Повторить все ошибки {p0}', site)

/**
 * Shared by two rules whose prefixes differ: "Skipped: unfilled required questions" and "Skipped:
 * required questions". Neither prefix covers the other.
 */
const requiredQuestions = () =>
  t(
    'Работодатель требует ответить на вопросы анкеты — мы пропустили вакансию, чтобы не отправить пустые ответы. Откликнитесь вручную или включите «Заполнять анкеты работодателей» в «Настройках откликов».',
  )

/** Explanations of the worker's reasons. The first match counts, so the order matters. */
const RULES: readonly Rule[] = [
  {
    matches: is('apply_forbidden'),
    text: () =>
      t(
        'Площадка отклонила отправку. Откройте вакансию и проверьте, доступен ли отклик с выбранного аккаунта.',
      ),
  },
  {
    matches: is('apply_rate_limited'),
    text: () => t('Площадка ограничила частоту запросов. Подождите немного перед следующим запуском.'),
  },
  {
    matches: is('apply_upstream_error'),
    text: () =>
      t(
        'Площадка временно отвечает ошибкой. Проверьте результат в личном кабинете перед повторной попыткой.',
      ),
  },
  {
    matches: is('apply_timeout'),
    text: () => t('Ответ площадки не пришёл вовремя. Проверьте, появился ли отклик в личном кабинете.'),
  },
  {
    matches: is('apply_failed'),
    // Doesn't claim that nothing was sent: the outcome is unknown, so the user is asked to check
    // it on the vacancy's page.
    text: () => t('Не удалось подтвердить отправку отклика. Откройте вакансию и проверьте результат.'),
  },
  {
    matches: starts('Skipped: response form unavailable after loading'),
    text: () =>
      t('Площадка не показала форму отклика. Отправку не выполняли. Попробуйте открыть вакансию позже.'),
  },
  {
    matches: starts('Skipped: HH response form needs manual completion'),
    text: () =>
      t(
        'HH показал новую или незаполненную форму. Автоотклик остановился до отправки и сообщил нам о структуре поля. Откройте форму HH и завершите отклик вручную.',
      ),
  },
  {
    matches: starts('Configured resume could not be selected on HH'),
    text: () =>
      t(
        '{p0} не дал подтвердить выбранное резюме. Вакансию безопасно пропустили, отклик с другим резюме не отправляли. Запуск не был прерван.',
        site,
      ),
  },
  {
    matches: starts('Skipped: HH picked another resume'),
    text: () =>
      t(
        'HH подставил в анкету другое ваше резюме и не дал его переключить. Отклик не отправляли — иначе он ушёл бы не с тем резюме. Откликнитесь вручную по ссылке на вакансию.',
      ),
  },
  {
    matches: starts('Skipped: already applied with another resume'),
    // The reason begins with "Skipped:", so the "Already applied" rule further down can't take it,
    // and the two cases keep separate texts.
    text: () =>
      t(
        'На эту вакансию уже отправлен отклик другим вашим резюме, а на анкете HH выбор резюме не предлагает. Повторный отклик отправить нельзя.',
      ),
  },
  {
    // Looks anywhere in the reason, because the phrase can follow another one. "Could not confirm
    // application: Vacancy is archived" also fits the next rule, so this one must stay above it;
    // otherwise the user would be told to check and retry a closed vacancy.
    matches: (reason) => reason.includes('Vacancy is archived'),
    text: () => t('Вакансия в архиве — работодатель закрыл её, откликнуться уже нельзя.'),
  },
  {
    matches: starts('Could not confirm application'),
    // The button's name is written out inside this text and others below, not taken from
    // `retryErrorsLabel`. If the label changes, these texts must change with it.
    text: () =>
      t(
        'HH не подтвердил отправку отклика — мы не уверены, что он дошёл. Проверьте вакансию на {p0}: если отклика нет — нажмите «Повторить все ошибки {p0}».',
        site,
      ),
  },
  {
    matches: starts('Submit button not found'),
    text: () =>
      t(
        'На этой вакансии нестандартная форма отклика (часто — отклик на сайте работодателя). Откликнитесь вручную по ссылке на вакансию.',
      ),
  },
  {
    matches: starts('Apply timed out'),
    text: () =>
      t(
        'Отклик не успел отправиться — страница зависла. Нажмите «Повторить все ошибки {p0}», обычно со второй попытки получается.',
        site,
      ),
  },
  { matches: starts('Skipped: unfilled required questions'), text: requiredQuestions },
  {
    matches: starts('Form validation:'),
    // Stands above the rule for the resume's visibility, so "Form validation: resume-visibility"
    // is explained as a refused form.
    text: () =>
      t(
        'HH отклонил форму отклика — не все обязательные поля заполнились. Откликнитесь вручную или нажмите «Повторить все ошибки {p0}».',
        site,
      ),
  },
  {
    matches: starts('Already applied'),
    text: () =>
      t(
        'На {p0} уже есть отклик на эту вакансию — например, вы отправили его сами. Второй раз HH откликнуться не даёт, поэтому бот её пропустил.',
        site,
      ),
  },
  {
    matches: starts('HH challenge'),
    text: () =>
      t(
        '{p0} показал антибот-проверку на этой вакансии. Подождите 1–2 часа и нажмите «Повторить все ошибки {p0}».',
        site,
      ),
  },
  {
    matches: starts('Apply button not found'),
    text: () =>
      t(
        'Кнопка отклика не нашлась — возможно, вакансия уже закрыта или отклик принимают только на сайте работодателя. Откройте вакансию и проверьте.',
      ),
  },
  { matches: starts('Skipped: required questions'), text: requiredQuestions },
  {
    matches: starts('Skipped: HH requires additional profile data'),
    text: () =>
      t(
        'HH просит дополнить профиль (формат работы, город, зарплата или фото) — без этих полей отклик не принимает. Заполните их на {p0} и попробуйте ещё раз.',
        site,
      ),
  },
  {
    matches: mentions(
      'change-resume-visibility-denied',
      'resume-visibility',
      'visibility_gate',
      'видимость резюме',
      'резюме скрыто от этого работодателя',
    ),
    // Reached only when no rule above has matched, since its phrases may occur anywhere, even in
    // the details after another rule's prefix.
    text: () =>
      t(
        'HH не принимает отклик, пока выбранное резюме скрыто от работодателя. Откройте форму на {p0} и выберите там подходящую видимость или другое резюме.',
        site,
      ),
  },
  {
    matches: starts('Skipped: direct apply'),
    text: () =>
      t(
        'Отклик на эту вакансию принимают только на сайте работодателя. Откройте вакансию и откликнитесь там.',
      ),
  },
  {
    matches: starts('HH rejected application as spam'),
    // Doesn't compete with the next rule: that prefix has a colon right after "application", where
    // this one goes on with "as spam".
    text: () =>
      t(
        'HH посчитал отклик спамом и не принял его — обычно так бывает при слишком частых откликах. Сделайте паузу и попробуйте позже.',
      ),
  },
  {
    matches: starts('HH rejected application:'),
    text: () =>
      t(
        'HH отказался принять отклик на эту вакансию — она недоступна для отклика. Откройте вакансию на {p0} и проверьте.',
        site,
      ),
  },
  {
    matches: starts('HH rejected configured-resume application'),
    text: () =>
      t(
        'HH не принял отклик выбранным резюме. Вакансию пропустили, другим резюме не откликались. Откройте вакансию на {p0} и посмотрите, что мешает.',
        site,
      ),
  },
  {
    matches: starts(
      'HH did not confirm configured-resume application',
      'HH did not identify the configured-resume application',
    ),
    // Two reasons share this text, because in both the sending with the chosen resume stays
    // unconfirmed and the user has to check before retrying.
    text: () =>
      t(
        'HH не подтвердил отправку отклика выбранным резюме — мы не стали засчитывать его. Проверьте вакансию на {p0}: если отклика нет, нажмите «Повторить все ошибки {p0}».',
        site,
      ),
  },
  {
    matches: starts('HH confirmed an application with unexpected'),
    text: () =>
      t(
        'Ответ HH не сошёлся с тем, что мы отправляли, — на всякий случай остановились. Напишите в поддержку, если это повторяется.',
      ),
  },
  {
    matches: starts(
      'Configured-resume application request failed',
      'HH security token unavailable',
      'Vacancy page failed to load',
    ),
    // Three different causes share one text, as the advice is the same for each: try again.
    text: () =>
      t(
        'Запрос к HH не прошёл — из-за сети или защиты {p0}. Нажмите «Повторить все ошибки {p0}», обычно со второй попытки получается.',
        site,
      ),
  },
  {
    matches: starts('HH requires accepting the application agreement'),
    text: () =>
      t(
        'HH просит принять соглашение перед откликом. Откройте {p0}, примите соглашение и нажмите «Повторить все ошибки {p0}».',
        site,
      ),
  },
  {
    matches: starts('Vacancy id mismatch', 'Could not determine vacancy id'),
    text: () =>
      t(
        'Не удалось однозначно определить вакансию — отклик не отправляли, чтобы он не ушёл не туда. Откликнитесь вручную по ссылке.',
      ),
  },
  {
    matches: starts('HH request rate limit'),
    // Unlike the text for the code `apply_rate_limited`, this one also names the button that
    // repeats the failed applications.
    text: () =>
      t('HH ограничил частоту запросов. Подождите немного и нажмите «Повторить все ошибки {p0}».', site),
  },
  {
    matches: starts('HH bot protection requires a captcha', 'Bot protection triggered'),
    text: () =>
      t('HH показал антибот-проверку. Подождите 1–2 часа и нажмите «Повторить все ошибки {p0}».', site),
  },
  {
    matches: starts('HH apply HTTP'),
    // The status after the prefix isn't read, so 502 and 503 get the same text.
    text: () =>
      t('{p0} ответил ошибкой на своей стороне. Нажмите «Повторить все ошибки {p0}» чуть позже.', site),
  },
  {
    matches: starts('Session expired'),
    text: () =>
      t('Сессия на {p0} истекла — подключите аккаунт заново в настройках, и отклики продолжатся.', site),
  },
  {
    matches: starts('Vacancy unavailable'),
    // A rule added after this one sees only reasons that all the others have let through. A
    // narrower prefix must therefore go above the wider one that covers it.
    text: () => t('Вакансия недоступна — работодатель скрыл или закрыл её.'),
  },
]

/** Explains why an application failed or was skipped. An unknown reason is returned unchanged. */
export function humanizeApplyError<T extends string | null | undefined>(raw: T): T | string {
  // Trimmed for matching only: " apply_failed " finds its rule, while an unknown reason is
  // returned with its spaces.
  const reason = raw?.trim()
  // Null, undefined, an empty and a blank reason come back unchanged, so the caller still has to
  // handle them.
  if (!reason) return raw
  // The text is built at this call, after the first matching rule is found; later matches are
  // never consulted.
  return RULES.find((rule) => rule.matches(reason))?.text() ?? raw
}
