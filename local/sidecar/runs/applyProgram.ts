import { existsSync } from 'node:fs'
import { quoted } from '../../shared/quoted'
import { say } from '../language'
import { dropQuestions, fillForm } from '../linkedin/answerHub'
import { searchVacancies } from '../market/searchVacancies'
import { skipReason } from '../market/skipReason'
import type { SkipReason, Vacancy } from '../market/Vacancy'
import type { ApplyParams, HhAccount, Tally, UserState } from '../state/UserState'
import { type Program, progressAt } from './Run'

interface ApplyJob {
  user: UserState
  params: ApplyParams
  /** The HH account that was active when the run was created. */
  account: HhAccount | null
  /** Updated during the run. */
  tally: Tally
  /** The vacancies that the user selected in a review. Without them, the run searches for its own. */
  chosen?: Vacancy[]
  /** Saves a snapshot of a form that could not be read. */
  saveSnapshot: (vacancy: Vacancy) => void
  /** Called after each application that was sent. */
  onApplied: (vacancy: Vacancy) => void
  /** Whether the board allows no more applications, as far as is known. */
  isAtLimit: () => boolean
  /** Whether a newer answer to that is on its way. */
  isAskingForLimit: () => boolean
}

const WORK_MS = { careful: 2600, normal: 1600, fast: 800 }
const SKIP_MS = 500
const LOOK_MS = 500
/** At speed "fast", HH and Avito show a captcha after this many applications. */
const CAPTCHA_AFTER = 4
const RANDOM_SKIP_EVERY = 10
/** Outcomes that stop the whole run. */
const ENDS_RUN = ['resume_needed', 'submission_unknown']

const SKIP_TEXT: Record<SkipReason, () => string> = {
  blacklisted_company: () => say('компания в чёрном списке', 'the company is blacklisted'),
  excluded_words: () => say('есть исключённые слова', 'it has excluded words'),
  description_mismatch: () => say('описание не подходит', 'the description doesn’t fit'),
  low_salary: () => say('зарплата ниже заданной', 'the salary is too low'),
  no_salary: () => say('зарплата не указана', 'no salary is given'),
  low_match: () => say('мало общего с резюме', 'your resume is a poor match'),
  random_skip: () => say('случайный пропуск', 'a random skip'),
  letter_required: () => say('нужно сопроводительное письмо', 'it needs a cover letter'),
  questionnaire: () => say('нужно заполнить анкету', 'it has a questionnaire'),
}

export function newTally({ easy_apply_dry_run: check }: ApplyParams): Tally {
  return {
    applied: 0,
    skipped: 0,
    errors: 0,
    already_applied: 0,
    skip_reasons: {},
    vacancy_results: [],
    ...(check ? { check_mode: true, checked: 0, needs_input: 0, resume_needed: 0 } : {}),
  }
}

const JOB_ADDRESS = /^https:\/\/www\.linkedin\.com\/jobs\/view\/(\d+)\/$/

/** Returns the vacancies for a query. If the query is the URL of a LinkedIn vacancy, returns only that one. */
export function findVacancies({ query, platform = 'hh', filters }: ApplyParams, user: UserState): Vacancy[] {
  const id = platform === 'linkedin' ? JOB_ADDRESS.exec(query)?.[1] : undefined
  if (!id) return searchVacancies(platform, query, filters)
  const [any] = searchVacancies(platform, query)
  const unknown = any && { ...any, vid: id, url: query, title: `Вакансия ${id}`, demand: null }
  const vacancy = user.stopped[query] ?? unknown
  return vacancy ? [vacancy] : []
}

export function* applyProgram(job: ApplyJob): Program {
  const { user, params, tally } = job
  const check = params.easy_apply_dry_run === true
  if (!job.chosen) yield { message: searchText(params.query), progress: 0, workMs: 1200 }
  const found = job.chosen ?? findVacancies(params, user)
  const fresh = found.filter(({ url }) => !user.applied.includes(url))
  // A run without a resume file stops at the first form that needs one, so these vacancies come last.
  const stuck = ({ url }: Vacancy) => Number(user.stopped[url]?.demand === 'resume' && !params.resume_path)
  fresh.sort((one, other) => stuck(one) - stuck(other))
  tally.already_applied = found.length - fresh.length
  const plan = check ? say('проверяю анкеты', 'checking the forms') : LETTER_TEXT[letterMode(job)]()
  const amount = `${say('Найдено вакансий', 'Jobs found')}: ${fresh.length}`
  yield { message: `${amount}, ${plan}`, progress: 1, workMs: 1000 }

  const target = job.chosen ? fresh.length : Math.min(params.target_vacancies, fresh.length)
  let done = 0
  let captchaPassed = params.speed !== 'fast' || params.platform === 'linkedin'
  for (const [index, vacancy] of fresh.entries()) {
    if (done >= target) return 'target_reached'
    const progress = progressAt(done, target)
    while (!check && job.isAskingForLimit())
      yield {
        message: say('Уточняю лимит откликов', 'Checking the application limit'),
        progress,
        workMs: LOOK_MS,
      }
    if (!check && job.isAtLimit()) return 'daily_limit'
    if (!captchaPassed && done >= CAPTCHA_AFTER) {
      yield { message: 'Реши капчу в окне браузера.', progress, workMs: 0, needs: 'captcha' }
      captchaPassed = true
      yield { message: say('Капча решена, продолжаю', 'CAPTCHA solved, going on'), progress, workMs: 600 }
    }
    const skip = whySkip(job, vacancy, index)
    if (skip) {
      tally.skipped += 1
      tally.skip_reasons[skip] = (tally.skip_reasons[skip] ?? 0) + 1
      const message = `${say('Пропущено', 'Skipped')}: ${SKIP_TEXT[skip]()} (${vacancy.title})`
      yield { message, progress, workMs: SKIP_MS }
      continue
    }
    const reason = vacancy.board === 'linkedin' ? yield* applyOnLinkedIn(job, vacancy, progress) : 'success'
    if (ENDS_RUN.includes(reason)) return reason
    const counted = count(tally, reason, check)
    if (counted) done += 1
    if (reason === 'success') {
      user.applied.push(vacancy.url)
      job.onApplied(vacancy)
    }
    yield {
      message: `${outcomeText(counted, check)}: ${vacancy.title}, ${quoted(vacancy.employer)}`,
      progress: progressAt(done, target),
      workMs: WORK_MS[params.speed ?? 'normal'],
    }
  }
  return done >= target && target > 0 ? 'target_reached' : 'no_more'
}

export const searchText = (query: string) => say(`Ищу вакансии: «${query}»`, `Searching for jobs: “${query}”`)

function outcomeText(counted: boolean, check: boolean): string {
  if (!counted) return say('Остановился', 'Stopped at')
  return check ? say('Готово к отправке', 'Ready to send') : say('Отклик отправлен', 'Application sent')
}

const LETTER_TEXT = {
  off: () => say('начинаю откликаться без писем', 'applying without letters'),
  fixed: () => say('начинаю откликаться с твоим письмом', 'applying with your letter'),
  written: () => say('начинаю откликаться', 'applying'),
}

/** Which cover letters the run sends: none, the user's own, or generated ones. */
function letterMode({ user, params, account }: ApplyJob): keyof typeof LETTER_TEXT {
  const mode = params.platform === 'linkedin' ? user.linkedinLetter.mode : account?.cover_letter_mode
  if (params.use_cover_letter === false || mode === 'off') return 'off'
  return mode === 'fixed' ? 'fixed' : 'written'
}

function whySkip(job: ApplyJob, vacancy: Vacancy, index: number): SkipReason | null {
  const { user, params, account } = job
  const filtered = skipReason(vacancy, params, user, account)
  if (filtered) return filtered
  if (vacancy.demand === 'letter' && letterMode(job) === 'off') return 'letter_required'
  if (vacancy.demand === 'questionnaire' && account?.answer_employer_questions === false)
    return 'questionnaire'
  return params.random_skip && index % RANDOM_SKIP_EVERY === RANDOM_SKIP_EVERY - 1 ? 'random_skip' : null
}

/** Updates the counters. Returns whether the vacancy counts towards the target. */
function count(tally: Tally, reason: string, check: boolean): boolean {
  if (reason === 'success') tally.applied += 1
  else if (check && reason === 'dry_run') tally.checked = (tally.checked ?? 0) + 1
  else if (check && reason === 'needs_input') tally.needs_input = (tally.needs_input ?? 0) + 1
  else if (check && reason === 'resume_selection') tally.resume_needed = (tally.resume_needed ?? 0) + 1
  else if (reason === 'linkedin_form_unrecognized') tally.errors += 1
  else tally.skipped += 1
  return reason === 'success' || (check && reason === 'dry_run')
}

/** Fills LinkedIn's form, and records the outcome in the run's results. */
function* applyOnLinkedIn(job: ApplyJob, vacancy: Vacancy, progress: number): Program {
  const { user, params, tally } = job
  let reason = linkedInOutcome(job, vacancy)
  if (reason === 'submit_by_hand') {
    yield { message: 'Нажми «Submit» в окне браузера.', progress, workMs: 0, needs: 'manual_submit' }
    reason = 'success'
  }
  const ats = reason === 'needs_manual' && vacancy.ats ? { ats: vacancy.ats } : {}
  tally.vacancy_results.push({ title: vacancy.title, url: vacancy.url, reason, ...ats })
  if (reason === 'success') {
    delete user.stopped[vacancy.url]
    dropQuestions(user.answers, vacancy.url)
  } else {
    user.stopped[vacancy.url] = vacancy
  }
  // A real run must not continue with the wrong resume. A check goes on to the next form.
  return reason === 'resume_selection' && !params.easy_apply_dry_run ? 'resume_needed' : reason
}

function linkedInOutcome({ user, params, saveSnapshot }: ApplyJob, vacancy: Vacancy): string {
  const sent = params.easy_apply_dry_run ? 'dry_run' : 'success'
  if (user.unconfirmed.includes(vacancy.url)) return 'submission_blocked'
  switch (vacancy.demand) {
    case 'question':
      return fillForm(user.answers, vacancy) ? sent : 'needs_input'
    case 'external':
      if (!params.external_apply) return 'needs_manual'
      return params.external_dry_run === false ? 'submit_by_hand' : 'dry_run'
    case 'resume':
      return params.resume_path && existsSync(params.resume_path) ? sent : 'resume_selection'
    case 'no_confirmation':
      if (params.easy_apply_dry_run || user.stopped[vacancy.url]) return sent
      user.unconfirmed.push(vacancy.url)
      return 'submission_unknown'
    case 'strange_form':
      saveSnapshot(vacancy)
      return 'linkedin_form_unrecognized'
    default:
      return sent
  }
}
