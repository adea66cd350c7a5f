interface MonthYear {
  month: number
  year: number
}

export interface Job {
  company: string
  position: string
  start: MonthYear
  /** Null for the current job. */
  end: MonthYear | null
  description: string
}

export interface School {
  institution: string
  faculty: string | null
  year: number | null
  level: string | null
  /** The user has checked the level, which the service only guesses. */
  level_confirmed: boolean
}

/** The resume as the service and the window exchange it. */
export interface Draft {
  title: string
  salary: { amount: number; currency: string } | null
  skills: string[]
  about: string
  experience: Job[]
  no_experience: boolean
  education: School[]
  /** From the HH profile. The window doesn't show it. */
  personal: { city: string; birth_date: string | null; gender: string | null }
}

const EARLIEST_YEAR = 1950
const YEARS_AHEAD = 10
const MAX_SALARY = 10_000_000
const MAX_SKILLS = 30

const monthsOf = ({ month, year }: MonthYear) => year * 12 + month

/** The problems of a draft: the path of each wrong field, and what is wrong with it. */
export function draftProblems(draft: Draft, now: Date): { loc: string; type: string }[] {
  const problems: { loc: string; type: string }[] = []
  const check = (ok: boolean, loc: string, type = 'missing') => ok || problems.push({ loc, type })
  const thisMonth = monthsOf({ month: now.getMonth() + 1, year: now.getFullYear() })

  check(draft.title.trim() !== '', 'title')
  check((draft.salary?.amount ?? 0) <= MAX_SALARY, 'salary', 'less_than_equal')
  check(draft.skills.length <= MAX_SKILLS, 'skills', 'too_long')
  draft.experience.forEach(({ company, position, start, end }, index) => {
    const at = `experience.${index}`
    check(company.trim() !== '', `${at}.company`)
    check(position.trim() !== '', `${at}.position`)
    check(monthsOf(start) <= thisMonth, `${at}.start`, 'start_in_future')
    if (end && monthsOf(end) < monthsOf(start)) check(false, `${at}.end`, 'end_before_start')
    else if (end) check(monthsOf(end) <= thisMonth, `${at}.end`, 'end_in_future')
  })
  draft.education.forEach(({ institution, year }, index) => {
    check(institution.trim() !== '', `education.${index}.institution`)
    const latest = now.getFullYear() + YEARS_AHEAD
    check(year === null || (year >= EARLIEST_YEAR && year <= latest), `education.${index}.year`, 'range')
  })
  return problems
}
