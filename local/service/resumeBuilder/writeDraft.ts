/*
 * Turns free-form interview answers into a draft by plain text matching. Answers are trimmed,
 * picked by position for jobs and by field for the rest, then split at commas, semicolons and line
 * breaks. Parts containing a year serve as dates and are kept out of names. Whatever can't be read
 * gets a fallback, such as the role for a missing position.
 */
import type { Draft, Job, School } from './draft'
import { QUESTIONS } from './interview'

const MONTHS = ['янв', 'фев', 'мар', 'апр', 'ма', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек']
/**
 * May is matched as "ма" before "й" or "я", which covers both "май" and "мая"; the captured stem
 * must equal an entry of `MONTHS`, whose index gives the month. `matchAll` needs the `g` flag.
 */
const MONTH_AND_YEAR = /(янв|фев|мар|апр|ма(?=[йя])|июн|июл|авг|сен|окт|ноя|дек)[а-яё]*\s+(\d{4})/gi
const YEAR = /(?:19|20)\d\d/
/** A smaller number means thousands. */
const LEAST_SALARY = 1000

/**
 * Writes a resume from the answers of an interview, which stand in the order of the questions; null was skipped. It
 * reads answers of the form "company, position, since when" and "school, subject, year", and otherwise keeps the words.
 */
export function writeDraft(role: string, answers: readonly (string | null)[], now: Date): Draft {
  const said = (index: number) => answers[index]?.trim() ?? ''
  const about = (field: string) =>
    QUESTIONS.flatMap((question, index) => (question.field === field && said(index) ? [said(index)] : []))
  const [current, duties, result, earlier] = [said(0), said(1), said(2), said(3)]

  const experience: Job[] = []
  if (current || duties || result) {
    experience.push({ ...readJob(current, role, now), description: sentences([duties, result]) })
  }
  if (earlier) experience.push(readJob(earlier, role, now))

  return {
    title: about('title')[0] ?? role,
    salary: readSalary(about('salary')[0] ?? ''),
    skills: partsOf(about('skills').join(',')),
    about: sentences(about('about')),
    experience,
    no_experience: experience.length === 0,
    education: about('education').map(readSchool),
    personal: { city: 'Москва', birth_date: null, gender: null },
  }
}

const partsOf = (text: string) =>
  text
    .split(/[,;\n]/)
    .map((part) => part.trim())
    .filter(Boolean)

function sentences(texts: readonly string[]): string {
  return texts
    .filter(Boolean)
    .map((text) => text.charAt(0).toUpperCase() + text.slice(1) + (/[.!?…]$/.test(text) ? '' : '.'))
    .join(' ')
}

function readJob(text: string, role: string, now: Date): Job {
  // The first date is the start and the second the end: "с марта 2020 по май 2022" gives 3/2020
  // and 5/2022. A single date leaves the end null, meaning a current job.
  const [start, end] = [...text.matchAll(MONTH_AND_YEAR)].map(([, month = '', year]) => ({
    month: MONTHS.indexOf(month.toLowerCase()) + 1,
    year: Number(year),
  }))
  const words = partsOf(text).filter((part) => !YEAR.test(part))
  const company = /«([^»]+)»/.exec(text)?.[1] ?? words[0] ?? ''
  return {
    company,
    position: capitalized(words.find((part) => !part.includes(company)) ?? role),
    start: start ?? { month: 1, year: now.getFullYear() - 1 },
    end: end ?? null,
    description: '',
  }
}

function readSchool(text: string): School {
  // If each part contains a year, as in "МГУ 2015", none is left and the whole text becomes the
  // institution.
  const [institution = text, faculty] = partsOf(text).filter((part) => !YEAR.test(part))
  const year = YEAR.exec(text)?.[0]
  return {
    institution: capitalized(institution),
    faculty: faculty ? capitalized(faculty) : null,
    year: year ? Number(year) : null,
    level: /колледж|техникум|училищ/i.test(text) ? 'special' : 'higher',
    level_confirmed: false,
  }
}

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/**
 * Reads the first number, ignoring spaces inside it: "150 000" gives 150000, and so does "150",
 * taken as thousands. No number, or zero, gives null.
 */
function readSalary(text: string): Draft['salary'] {
  const amount = Number(/\d[\d\s]*/.exec(text)?.[0].replace(/\s/g, '') ?? 0)
  if (!amount) return null
  return { amount: amount < LEAST_SALARY ? amount * 1000 : amount, currency: 'RUR' }
}
