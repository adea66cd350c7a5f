/** Texts of the publication on LinkedIn. Translate them where they are shown. */
const TEXTS: Readonly<Record<string, string>> = {
  platform_session_missing: 'Подключите LinkedIn на главной странице, чтобы опубликовать текст.',
  run_active: 'Браузер занят другой задачей. Дождитесь её завершения.',
  post_too_long: 'Пост превышает 3 000 символов вместе с заголовком. Сократите текст или выберите статью.',
  publication_empty: 'Добавьте текст; для статьи также нужен заголовок.',
  linkedin_identity_unknown: 'Не удалось надёжно определить личный профиль LinkedIn.',
  linkedin_author_mismatch:
    'LinkedIn выбрал другого автора. Выберите свой личный профиль в LinkedIn и повторите подготовку.',
  linkedin_ui_changed: 'Форма LinkedIn не распознана. Публикация остановлена. Можно перенести текст вручную.',
  linkedin_login: 'Сессия LinkedIn истекла. Подключите аккаунт заново.',
  linkedin_checkpoint: 'LinkedIn запросил проверку входа. Пройдите её самостоятельно в окне входа.',
  linkedin_restricted: 'LinkedIn ограничил аккаунт. Проверьте уведомление в LinkedIn.',
  linkedin_field_limit: 'LinkedIn не принимает объём текста. Сократите указанное поле в редакторе.',
  linkedin_existing_draft:
    'В форме LinkedIn уже есть другой черновик. Сохраните или закройте его в LinkedIn, затем повторите подготовку.',
  linkedin_text_mismatch: 'LinkedIn изменил введённый текст. Отправка остановлена.',
  session_changed: 'Подключённый аккаунт LinkedIn изменился. Подготовьте публикацию заново.',
  owner_changed: 'Аккаунт Zelvora изменился. Откройте документ заново.',
  revision_conflict: 'Текст изменился после подготовки. Закройте превью и подготовьте новую редакцию.',
  publication_limit:
    'Публикация остановлена защитой частоты действий или недоступны её счётчики. Повторите позже.',
  publication_exists: 'Для документа уже есть попытка публикации. Проверьте её состояние.',
}

/** Returns what to tell the user about a code of a failed attempt or a refused request. */
export function publicationError(code: string): string {
  // The own-property check matters because codes are arbitrary strings: a plain lookup of
  // "constructor" would find the function inherited from Object.prototype, and `??` would let it
  // through as if it were a text.
  const text = Object.hasOwn(TEXTS, code) ? TEXTS[code] : undefined
  // A code without an entry, an empty one included, gets this general text, so the caller never
  // has to handle undefined. The result is still untranslated.
  return text ?? 'Не удалось завершить действие. Обновите состояние попытки; текст черновика сохранён.'
}

/**
 * For when the state of an attempt can't be read. Like the texts above, these three are plain
 * strings that haven't gone through `t`. The constant only states that resending is off; the code
 * that shows it has to keep that promise.
 */
export const STATE_UNKNOWN = 'Состояние пока недоступно. Повторная отправка отключена до проверки.'
/**
 * A lost answer doesn't tell whether the request took effect, so the text speaks of checking the
 * stored attempt, not of a failure. Sending again at this point could publish twice.
 */
export const ANSWER_LOST = 'Ответ не получен. Проверяем сохранённую попытку; повторно текст не отправляется.'
/**
 * Says only that cancelling failed, not what became of the preparation, which is why it asks for a
 * refresh.
 */
export const NOT_CANCELLED = 'Не удалось отменить подготовку. Обновите состояние.'
