/*
 * Defines the people, HH accounts and radars from which the scenarios are put together. They build
 * on each other from top to bottom: the main account extends the quiet one, and Anna takes the
 * main account and the radars, so the order of the constants matters. Other scenarios spread Anna
 * and override single fields. Such a spread is shallow: a scenario that gives its own `hhAccounts`
 * replaces the whole list, which is why those that only vary the account spread `MAIN_ACCOUNT`
 * again.
 */
import type { HhAccountSeed } from '../service/accounts/HhAccounts'
import type { PersonSeed } from '../service/people'
import { findVacancies } from '../service/radars/findVacancies'
import type { RadarSeed } from '../service/radars/radar'
import { RESUME_EDITS, REVIEWS } from './resumeHistory'
import { ANNAS_RESUMES } from './resumes'

/**
 * Places Anna's last boost 3 × 3,600,000 ms before the moment this module loads.
 */
const HOUR_MS = 60 * 60 * 1000

export const resume = (id: string, title: string) => ({ url: `https://hh.ru/resume/${id}`, title })

/** An HH account without any applications. */
export const QUIET_ACCOUNT: HhAccountSeed = {
  identity: 'anna.sokolova@example.com',
  displayName: 'Анна Соколова',
  label: 'Основной',
  resumes: ANNAS_RESUMES,
}

/** The same account after some weeks. */
export const MAIN_ACCOUNT: HhAccountSeed = {
  ...QUIET_ACCOUNT,
  resumeEdits: RESUME_EDITS,
  skillTests: { 'SQL:basic:theory': 'passed', 'SQL:middle:practice': 'failed' },
  letterWishes:
    'Пиши от первого лица, без официоза, не длиннее восьми предложений.\nУпоминай, что готова выйти через две недели.\nНе используй слово «эксперт».',
  filters: {
    salary_min: 220_000,
    exclude_keywords: 'стажёр,junior,продажи',
    work_format: 'REMOTE,HYBRID',
    experience: 'between3And6,moreThan6',
  },
  blacklist: ['Рога и Копыта', 'Объединённая розничная компания «Всё для дома и сада»'],
}

/**
 * Each one states just the fields that matter for its case: one with a chosen resume, one that
 * notifies and already holds found vacancies, two with the schedule off, and one that is inactive
 * and has no name. The scenarios `accounts` and `busy` spread this list and append their own, so a
 * change here reaches them too.
 */
export const RADARS: RadarSeed[] = [
  {
    name: 'Продуктовая аналитика, удалённо',
    query: 'продуктовый аналитик OR "Product Analyst"',
    weekdays: '0,1,2,3,4',
    applies_total: 184,
    selected_resume_url: resume('1b77e09cff0b7e32', '').url,
    filters: { salary_min: 250_000, work_format: 'REMOTE' },
  },
  {
    name: 'Руководитель аналитики в розничной сети или на маркетплейсе',
    query: 'руководитель аналитики OR "head of analytics"',
    mode: 'notify',
    run_hour: 6,
    run_minute: 15,
    weekdays: '0,3',
    items: findVacancies('руководитель аналитики'),
    filters: { area_codes: '1' },
  },
  {
    name: 'Аналитик удалённо',
    query: 'аналитик данных',
    schedule_enabled: false,
    applies_total: 31,
    last_run_outcome: 'no_new',
  },
  {
    name: 'Продукт, Питер',
    query: 'продуктовый аналитик',
    schedule_enabled: false,
    daily_apply_cap: 10,
    filters: { area_codes: '2' },
  },
  {
    query: 'data scientist',
    mode: 'notify',
    run_hour: 15,
    is_active: false,
    filters: { area_codes: '40,16' },
  },
]

/** A user who has worked with the application for weeks. */
export const ANNA: PersonSeed = {
  email: 'anna.sokolova@example.com',
  username: 'Анна Соколова',
  telegramId: 512_874_103,
  telegramName: 'anna_sokolova_data',
  introDone: true,
  settings: { display_name: 'Анна Соколова', gender: 'female', ignore_ai_cover_letter_filter: false },
  hhAccounts: [MAIN_ACCOUNT],
  applications: 2000,
  radars: RADARS,
  run: { query: 'аналитик данных', target: 20, endedMinutesAgo: 190 },
  reviews: REVIEWS,
  checklist: [
    'v2_photo',
    'v2_target_role',
    'v2_location',
    'v2_work_permit',
    'v2_experience',
    'v2_job_titles',
    'v2_languages',
    'v2_education',
    'v2_search_plan',
  ],
  chatReplies: { enabled: true, maxMessages: 5, prompt: 'Коротко и на «вы»' },
  boost: { enabled: true, hours: null, lastAt: Date.now() - 3 * HOUR_MS },
  usedElsewhere: { hh: 0, linkedin: 4, avito: 7 },
}

/** A new user. */
export const NEWCOMER: PersonSeed = { email: 'novichok@example.com', username: 'Новый пользователь' }
