/*
 * Serves what depends on a user's resume: a ranked list of vacancies, the score of a single one,
 * dismissals, and the choice or upload of the resume itself. The list and the single score use the
 * same scoring function on the profile of the resume in use. State lives on the person: the feed
 * holds dismissed ids, the number of scorings made and the name of an uploaded file, while the
 * active HH account holds the selected resume. Taking a resume from HH clears the uploaded file's
 * name.
 */
import { nullable, oneOf, optional, text, whole } from '../../shared/fields'
import { appliedVacancies } from '../applications/latestAttempts'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import { fitOf } from './fit'
import { type Market, type MarketVacancy, numberOnSite } from './Market'
import { resumeInUse, resumeSource } from './PersonalFeed'

const CHOOSING_MS = 1400
const SCORING_MS = 900
const SLOW_SCORING_MS = 4000
const READING_RESUME_MS = 1800
/** Recommendations are chosen from so many of the newest vacancies. */
const CONSIDERED = 45
/**
 * That is 5 242 880 bytes, and a file of exactly this size is accepted.
 */
const MAX_FILE_BYTES = 5 * 1024 * 1024
/** A longer description is refused. */
const MAX_DESCRIPTION = 1600
const SCORES_PER_DAY = 150

function vacancyOf(market: Market, id: unknown): MarketVacancy {
  // The id may come from the path as text, while the market is asked by number.
  const vacancy = market.byId(Number(id))
  if (!vacancy) throw refuse(404, 'vacancy_not_found', 'Этой вакансии больше нет.')
  return vacancy
}

function recommend(market: Market, person: Person, limit: number) {
  const resume = resumeInUse(person)
  // A missing resume is an ordinary answer here, with a flag for the client; scoring a single
  // vacancy refuses with 409 instead.
  if (!resume) return { items: [], resume_required: true, status: 'ok' }
  const applied = appliedVacancies(person)
  // The cut to the newest comes before the filter, so dismissed and applied vacancies shrink the
  // pool and no older ones fill the gaps: with 10 of the 45 dismissed, at most 35 remain.
  // Dismissals are kept by the market's own id, but applications by the vacancy's number on the
  // site, as text.
  const items = market
    .open()
    .slice(0, CONSIDERED)
    .filter(({ shown: { id } }) => !person.feed.hidden.includes(id) && !applied.has(String(numberOnSite(id))))
    .map((vacancy) => {
      const fit = fitOf(resume.profile, vacancy)
      return {
        ...vacancy.shown,
        recommendation_score: fit.score,
        recommendation_reasoning: fit.reasoning,
        recommendation_matched_skills: fit.matched_skills,
        recommendation_missing_skills: fit.missing_skills,
        recommendation_missing_count: fit.missing_count,
      }
    })
    .sort((a, b) => b.recommendation_score - a.recommendation_score)
    .slice(0, limit)
  return { items, resume_required: false, status: 'ok', built_for_url: resume.url }
}

/** Reads a resume on HH, and makes it the one that applications use. */
function takeResume(
  { hhAccounts: { active }, feed }: Person,
  url?: string | null,
  expected?: number | null,
): void {
  // The order decides which refusal the client sees: a switched account is reported before an
  // expired session, and both before a missing resume.
  if (!active) throw refuse(404, 'no_active_session', 'Сначала подключи аккаунт HH.')
  // Leaving the id out skips this check. Null doesn't: it differs from the id of an active account
  // and is refused.
  if (expected !== undefined && expected !== active.id)
    throw refuse(409, 'resume_context_changed', 'Активный аккаунт HH сменился. Выбери резюме ещё раз.')
  if (!active.valid) throw refuse(403, 'session_expired', 'Сессия HH истекла — войди заново.')
  // Without an address the first resume is taken, and the account's selection stays as it was.
  const resume = url ? active.resumes.find((one) => one.url === url) : active.resumes[0]
  if (!resume || active.resumesBlocked)
    throw refuse(404, 'resume_not_found', 'На HH не нашлось этого резюме.')
  if (url) active.selectedResume = url
  feed.resumeFile = null
}

/** Vacancies chosen for the user's resume, how well one fits it, and which resume that is. */
export function recommendationEndpoints(market: Market, clock: Clock): Endpoint[] {
  return [
    endpoint('GET /vacancies/for-me', {
      query: { limit: optional(text({ pattern: /^\d{1,2}$/ })) },
      answer: async ({ query }, person) => {
        // The person's state is read after the pause, so a dismissal made meanwhile already
        // counts.
        await clock.pause(CHOOSING_MS)
        return {
          ...recommend(market, person, Number(query.limit ?? 20)),
          built_for_session_id: person.hhAccounts.active?.id ?? null,
          ...resumeSource(person),
        }
      },
    }),
    endpoint('POST /vacancies/:id/match', {
      answer: async ({ params }, person) => {
        const vacancy = vacancyOf(market, params.id)
        const resume = resumeInUse(person)
        if (!resume) throw refuse(409, 'resume_required', 'Для оценки нужно резюме.')
        // The scoring that brings the counter to 150 still goes through; the next is refused.
        if (person.feed.scored >= SCORES_PER_DAY)
          throw refuse(429, 'match_budget_exhausted', 'Лимит оценок на сегодня исчерпан.')
        if (vacancy.shown.description.length > MAX_DESCRIPTION)
          throw refuse(422, 'match_input_too_large', 'Описание вакансии слишком длинное.')
        // Ids divisible by six take the longer wait.
        await clock.pause(vacancy.shown.id % 6 === 0 ? SLOW_SCORING_MS : SCORING_MS)
        // Counted after all the checks, so a refused request costs the user nothing.
        person.feed.scored++
        return { match: fitOf(resume.profile, vacancy) }
      },
    }),
    endpoint('POST /vacancies/feedback', {
      body: { parser_vacancy_id: whole(1), action: oneOf('dismiss'), reason: optional(text({ max: 500 })) },
      answer: ({ body }, { feed }) => {
        const { id } = vacancyOf(market, body.parser_vacancy_id).shown
        // Dismissing the same vacancy again succeeds without storing its id twice.
        if (!feed.hidden.includes(id)) feed.hidden.push(id)
        return { ok: true }
      },
    }),
    endpoint('GET /my-resume/context', {
      answer: (_, person) => ({
        hh_session_id: person.hhAccounts.active?.id ?? null,
        selected_resume_url: person.hhAccounts.active?.selectedResume ?? null,
        ...resumeSource(person),
      }),
    }),
    endpoint('POST /my-resume/hh-refresh', {
      body: {
        resume_url: optional(nullable(text({ max: 500 }))),
        expected_hh_session_id: optional(nullable(whole(1))),
      },
      answer: async ({ body }, person) => {
        await clock.pause(READING_RESUME_MS)
        // The account is examined after the pause, so a switch during the wait also ends in the
        // conflict.
        takeResume(person, body.resume_url, body.expected_hh_session_id)
        return { ok: true }
      },
    }),
    endpoint('POST /my-resume/upload', {
      file: true,
      answer: async ({ file }, person) => {
        // The ending of the name decides, in capitals or not. What is kept afterwards is the name
        // alone.
        if (!file || !/\.(pdf|docx)$/i.test(file.name))
          throw refuse(422, 'file_type_unsupported', 'Нужен файл PDF или DOCX.')
        if (file.bytes > MAX_FILE_BYTES) throw refuse(413, 'file_too_large', 'Файл больше 5 МБ.')
        await clock.pause(READING_RESUME_MS)
        person.feed.resumeFile = file.name
        return { ok: true, ...resumeSource(person) }
      },
    }),
  ]
}
