/*
 * Reads and saves all settings of a user through one pair of endpoints, though the values have two
 * owners: the person and the active HH account. A save splits the body by the field tables below,
 * and a separate function stores each part. These functions return a refusal instead of throwing,
 * so one bad key doesn't stop the others. At the end the first refusal, or ok, is the answer.
 */
import { flag, nullable, oneOf, optional, text, whole } from '../../shared/fields'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { isKnownModel } from './models'
import { type Filters, FRESH_FILTERS, type PersonSettings } from './userSettings'

const words = () => optional(text({ max: 500 }))
const codes = () => optional(text({ max: 4000 }))
/**
 * Null removes the limit, while a missing key leaves it as it is.
 */
const roubles = () => optional(nullable(whole(1, 10_000_000)))
const yesOrNo = () => optional(flag())
const letter = () => optional(nullable(text({ max: 5000 })))

/**
 * The keys of this table also decide what `pick` hands to `saveFilters`, so a new filter has to be
 * added here. `min_match_score` doesn't take null; -1 stands for no minimum.
 */
const FILTER_FIELDS = {
  salary_min: roubles(),
  salary_max: roubles(),
  exclude_keywords: words(),
  description_keywords: words(),
  remote_only: yesOrNo(),
  area_codes: codes(),
  schedule_types: codes(),
  work_format: codes(),
  work_schedule_by_days: codes(),
  accept_temporary: optional(nullable(flag())),
  not_from_agency: yesOrNo(),
  exclude_in_description: yesOrNo(),
  industries: codes(),
  experience: codes(),
  search_mode: optional(oneOf('strict', 'normal', 'wide')),
  only_with_salary: yesOrNo(),
  no_repeat_employer: yesOrNo(),
  strict_fallback: yesOrNo(),
  min_match_score: optional(whole(-1, 100)),
}

const PERSON_FIELDS = {
  apply_model: optional(nullable(text({ max: 100 }))),
  llm_model: optional(nullable(text({ max: 100 }))),
  use_cover_letter: yesOrNo(),
  fixed_cover_letter: letter(),
  cover_letter_language: optional(text({ min: 2, max: 2 })),
  answer_employer_questions: yesOrNo(),
  ignore_ai_cover_letter_filter: yesOrNo(),
  roast_prompt: letter(),
  interface_language: optional(oneOf('ru', 'en')),
  display_name: optional(nullable(text({ max: 100 }))),
  gender: optional(nullable(oneOf('male', 'female', ''))),
}

/** Kept for each HH account, besides the filters. */
const ACCOUNT_FIELDS = {
  cover_letter_prompt: letter(),
  selected_resume_url: optional(nullable(text({ max: 500 }))),
  expected_hh_session_id: optional(whole(1)),
}

interface Refused {
  ok: false
  reason: string
  error: string
}

/**
 * Refusals are part of a normal answer here, so that the rest of the body can still be saved.
 */
const refusal = (reason: string, error: string): Refused => ({ ok: false, reason, error })

const NO_ACCOUNT = refusal('no_active_session', 'Подключите HH-аккаунт, чтобы сохранить фильтры')

/** The entries of `body` whose keys are in `fields`. */
function pick<T extends object>(body: object, fields: T): Partial<Record<keyof T, unknown>> {
  // `Object.hasOwn` ignores inherited names, so a key such as "toString" isn't taken for a field.
  return Object.fromEntries(Object.entries(body).filter(([key]) => Object.hasOwn(fields, key))) as Partial<
    Record<keyof T, unknown>
  >
}

/** Wishes for letters belong to the active HH account, if there is one. */
function saveLetterWishes({ settings, hhAccounts: { active } }: Person, wishes: string): void {
  // Reading follows the same rule: the active account's wishes hide those of the user.
  if (active) active.letterWishes = wishes
  else settings.cover_letter_prompt = wishes
}

/** Saves the user's own settings. Returns a refusal when a model is unknown; the other keys are saved all the same. */
function savePersonSettings(person: Person, changes: Partial<PersonSettings>): Refused | null {
  // A copy, because the steps below change and delete keys.
  const saved = { ...changes }
  let refused: Refused | null = null
  // An empty string means no choice. This has to happen before the check of the models.
  for (const key of ['apply_model', 'llm_model', 'fixed_cover_letter'] as const) {
    if (saved[key] === '') saved[key] = null
  }
  for (const key of ['apply_model', 'llm_model'] as const) {
    // Skips keys that are missing or null, so going back to the default model is never refused.
    if (!saved[key] || isKnownModel(saved[key])) continue
    // Without the key, `Object.assign` leaves the earlier model in place. With an unknown
    // `llm_model` and a new `gender`, the gender is saved and the refusal is returned.
    delete saved[key]
    refused = refusal('unknown_model', 'Этой модели больше нет. Выбери другую.')
  }
  // For these three an empty string, not null, is the stored form of "nothing".
  for (const key of ['roast_prompt', 'display_name', 'gender'] as const) {
    if (saved[key] === null) saved[key] = ''
  }
  Object.assign(person.settings, saved)
  return refused
}

function saveFilters({ hhAccounts }: Person, changes: Partial<Filters>): Refused | null {
  // Has to come before the account check, or saving only a language without an account would be
  // refused.
  if (Object.keys(changes).length === 0) return null
  if (!hhAccounts.active) return NO_ACCOUNT
  Object.assign(hhAccounts.active.filters, changes)
  // The -1 was just copied into the filters and is replaced by null, the stored form of no
  // minimum.
  if (changes.min_match_score === -1) hhAccounts.active.filters.min_match_score = null
  return null
}

function saveResume({ hhAccounts }: Person, url: string | null, expectedAccount?: number): Refused | null {
  const account = hhAccounts.active
  // Without an account there is nothing to clear, so only an actual choice is refused.
  if (!account) return url ? NO_ACCOUNT : null
  // Checked before anything is written, so a page that still shows another account can't change
  // this one's resume.
  if (expectedAccount !== undefined && expectedAccount !== account.id) {
    return refusal(
      'hh_session_changed',
      'Активный аккаунт HH сменился. Обнови страницу и выбери резюме снова.',
    )
  }
  // An empty or blank address means no resume.
  const chosen = url?.trim() || null
  // A deleted resume that is still chosen doesn't keep the user from saving other settings.
  if (chosen === account.selectedResume) return null
  // A resume can be chosen only from the active account's own list.
  if (chosen && !account.resumes.some((resume) => resume.url === chosen)) {
    return refusal('resume_not_found', 'Этого резюме нет в активном аккаунте HH.')
  }
  account.selectedResume = chosen
  return null
}

/** The settings. Filters, wishes for letters and the chosen resume belong to the active HH account, others to the user. */
export function settingsEndpoints(): Endpoint[] {
  return [
    endpoint('GET /settings', {
      // `settings` is spread first so that the lines after it can replace `cover_letter_prompt`
      // with the account's own. Without an account the filters are the fresh ones and the resume
      // is null.
      answer: (_, { settings, hhAccounts: { active }, email, telegramId, telegramName }) => ({
        ...settings,
        cover_letter_prompt: active?.letterWishes ?? settings.cover_letter_prompt,
        profile_contact: { telegram: telegramId === null ? null : telegramName, email },
        filters: active?.filters ?? FRESH_FILTERS,
        selected_resume_url: active?.selectedResume ?? null,
        hh_session_id: active?.id ?? null,
      }),
    }),
    /** Saves every valid key, even when another one is refused. */
    endpoint('PUT /settings', {
      body: { ...FILTER_FIELDS, ...PERSON_FIELDS, ...ACCOUNT_FIELDS },
      answer: ({ body }, person) => {
        const { selected_resume_url: resume, expected_hh_session_id: expected } = body
        // Kept apart from the refusals because saving wishes can't be refused. Null is stored as
        // an empty string.
        if (body.cover_letter_prompt !== undefined) saveLetterWishes(person, body.cover_letter_prompt ?? '')
        // The array runs all three saves before `find` looks at the results. If several refuse,
        // the answer names the first in this order: model, resume, filters.
        const refusals = [
          savePersonSettings(person, pick(body, PERSON_FIELDS) as Partial<PersonSettings>),
          resume === undefined ? null : saveResume(person, resume, expected),
          saveFilters(person, pick(body, FILTER_FIELDS) as Partial<Filters>),
        ]
        return refusals.find((refused) => refused) ?? { ok: true }
      },
    }),
    endpoint('GET /notifications', { answer: (_, person) => person.notifications }),
    endpoint('PUT /notifications', {
      body: { schedule_complete: flag(), new_vacancies: flag() },
      // Both flags are required, so the whole object can be replaced.
      answer: ({ body }, person) => {
        person.notifications = body
        return { ok: true }
      },
    }),
  ]
}
