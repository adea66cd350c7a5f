import { FOREIGN_EMPLOYERS } from '../../sidecar/market/employers'
import { createDice, type Dice } from '../dice'
import { EMPLOYERS } from '../vacancies/marketWords'
import type { Application, Outcome, StoredApplication } from './Application'
import { ANSWERS, FOREIGN_LETTERS, LETTERS, OBSTACLES, QUESTIONS, REASONING, TITLES } from './sampleWords'

type Platform = Application['platform']

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
const MOSCOW_OFFSET_MS = 3 * HOUR_MS

const PLATFORMS: Platform[] = ['hh', 'hh', 'hh', 'hh', 'hh', 'linkedin', 'linkedin', 'avito']
const STATUSES: Application['status'][] = [
  ...Array<'applied'>(13).fill('applied'),
  ...Array<'skipped'>(5).fill('skipped'),
  'already_applied',
  'error',
]

function addressOf(platform: Platform, number: number, dice: Dice) {
  const vacancy_id = String(number)
  if (platform === 'linkedin')
    return { vacancy_id, vacancy_url: `https://www.linkedin.com/jobs/view/${vacancy_id}/` }
  if (platform === 'avito') return { vacancy_id, vacancy_url: `https://www.avito.ru/vakansii/${vacancy_id}` }
  if (dice.chance(0.04))
    return {
      vacancy_id: '',
      vacancy_url: `https://hh.ru/applicant/vacancy_response?vacancyId=${vacancy_id}`,
    }
  return { vacancy_id, vacancy_url: `https://hh.ru/vacancy/${vacancy_id}` }
}

/** The same day in Moscow, between 9 and 19 o'clock. */
function atWork(time: number): number {
  const day = Math.floor((time + MOSCOW_OFFSET_MS) / DAY_MS) * DAY_MS - MOSCOW_OFFSET_MS
  return day + 9 * HOUR_MS + ((time - day) / DAY_MS) * 10 * HOUR_MS
}

/** Employers take some days to answer, and longer to offer a job. */
function answerOf(appliedAt: number, now: number, dice: Dice): { outcome: Outcome; at: number } | null {
  let lot = dice.below(1000)
  const answer = ANSWERS.find(([, share]) => (lot -= share) < 0)
  if (!answer) return null
  const [outcome] = answer
  const days = outcome === 'offer' ? 20 : outcome === 'interview' ? 8 : 1
  const at = atWork(appliedAt + (days + dice.below(60) / 10) * DAY_MS)
  return at < now ? { outcome, at } : null
}

interface Run {
  platform: Platform
  radar: { id: number; name: string | null } | null
}

function createApplication(id: number, { platform, radar }: Run, time: number, now: number, dice: Dice) {
  const status = dice.pick(STATUSES)
  const isSent = status === 'applied'
  const answer = isSent ? answerOf(time, now, dice) : null
  const score = dice.chance(0.15) ? null : 48 + dice.below(49)
  const letters = platform === 'linkedin' ? FOREIGN_LETTERS : LETTERS
  return {
    id,
    ...addressOf(platform, 118_000_000 + id * 1373, dice),
    vacancy_title: dice.early(TITLES[platform]),
    employer: dice.chance(0.03) ? '' : dice.early(platform === 'linkedin' ? FOREIGN_EMPLOYERS : EMPLOYERS),
    platform,
    status,
    outcome: answer?.outcome ?? null,
    outcome_at: answer && new Date(answer.at).toISOString(),
    cover_letter: isSent
      ? dice.chance(0.1)
        ? ''
        : dice.pick(letters)
      : dice.early(OBSTACLES[status][platform]),
    reason: '',
    applied_at: new Date(time).toISOString(),
    match_score: score,
    match_reasoning: score === null || dice.chance(0.2) ? '' : dice.pick(REASONING),
    radar_id: radar?.id ?? null,
    radar_name: radar?.name ?? '',
    questionnaire_answers: isSent && platform !== 'avito' && dice.chance(0.08) ? dice.some(QUESTIONS, 3) : [],
  }
}

/** On these days of each week nothing was sent. Today is day 0. */
const DAYS_OFF = [4]

/**
 * HH's limit is about the last 24 hours. No application leaves them within two hours: tests move the clock on, and at
 * some times of day they would see the number fall. The third hour is for the applications of a run, which go back from
 * its beginning.
 */
const QUIET_MS = 3 * HOUR_MS

/** When the runs of a day began, the latest first. */
function startsOf(day: number, now: number, dice: Dice): number[] {
  if (!day) return [now - 25 * MINUTE_MS]
  if (DAYS_OFF.includes(day % 7)) return []
  const midnight = Math.floor(now / DAY_MS - day) * DAY_MS
  const hours = dice.chance(0.4) ? [17, 9] : [14]
  const dayAgo = now - DAY_MS - MINUTE_MS
  return hours.map((hour) => {
    const start = midnight + hour * HOUR_MS + dice.below(120) * MINUTE_MS
    return start > dayAgo && start < dayAgo + QUIET_MS ? dayAgo : start
  })
}

/** A run waits before each application that it sends, and skips a vacancy within seconds. */
function pauseBefore({ status }: Application, dice: Dice): number {
  const lot = dice.below(76)
  return (status === 'applied' ? 45 + lot : 4 + lot / 5) * 1000
}

/**
 * Returns `count` applications of the past months on all job boards, the newest first. Apart from their times, they are
 * the same after every start.
 */
export function sampleApplications(
  count: number,
  { now, accountId, radars }: { now: number; accountId: number | null; radars: Run['radar'][] },
): StoredApplication[] {
  const dice = createDice(70_117)
  const applications: StoredApplication[] = []
  const today = Math.floor(now / DAY_MS) * DAY_MS
  for (let day = 0; applications.length < count; day++) {
    for (let time of startsOf(day, now, dice)) {
      const platform = dice.pick(PLATFORMS)
      const radar = platform === 'hh' && radars.length && dice.chance(0.4) ? dice.early(radars) : null
      for (let left = 6 + dice.below(17); left > 0 && applications.length < count; left--) {
        const id = count - applications.length
        const at = day ? time : Math.max(today, time)
        const application = createApplication(id, { platform, radar }, at, now, dice)
        applications.push({ ...application, accountId: platform === 'hh' ? accountId : null })
        time -= pauseBefore(application, dice)
      }
    }
  }
  return applications
}

/** Returns `count` applications that count towards the present limit of a job board, the newest first. */
export function sentLately(
  platform: Platform,
  count: number,
  { now, firstId, accountId = null }: { now: number; firstId: number; accountId?: number | null },
): StoredApplication[] {
  const dice = createDice(firstId + count)
  // HH's limit is about the last 24 hours, those of the others are about today.
  const earliest = platform === 'hh' ? 0 : Math.floor(now / DAY_MS) * DAY_MS
  const applications: StoredApplication[] = []
  let time = now - 70 * MINUTE_MS
  while (applications.length < count) {
    const id = firstId + count - 1 - applications.length
    const at = Math.max(earliest, time)
    const application = createApplication(id, { platform, radar: null }, at, now, dice)
    if (application.status !== 'applied') continue
    applications.push({ ...application, accountId })
    time -= pauseBefore(application, dice)
  }
  return applications
}
