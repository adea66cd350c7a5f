/*
 * Scores a resume against a vacancy. profileOf derives field, skills and level from nothing but
 * the resume's title, then fitOf compares them with what the vacancy shows and reasonFor puts the
 * comparison into words. There is no chance in it: the small variations come from the title's
 * length and the vacancy's id, so the same pair gets the same answer each time.
 */
import type { MarketVacancy } from './Market'
import { type Field, FIELDS } from './marketWords'

/** What the service reads in a resume. */
export interface Profile {
  field: Field
  skills: string[]
  /**
   * An index in LEVELS. profileOf gives 2, 3 or 4, so no resume counts as below middle.
   */
  level: number
}

const LEVELS = ['intern', 'junior', 'middle', 'senior', 'lead']

/**
 * The first match wins, so order matters: "Руководитель разработки" is a manager, not a developer.
 * Each role named here, and 'other', needs an entry in FIELDS, or profileOf throws.
 */
const FIELD_WORDS: [RegExp, string][] = [
  [/руковод|менеджер п|product|project/i, 'manager'],
  [/аналит|analyst|data/i, 'analyst'],
  [/разраб|програм|develop/i, 'developer'],
  [/дизайн|design/i, 'designer'],
  [/тестир|qa/i, 'qa'],
  [/devops|админ/i, 'devops'],
  [/маркет|smm|контент/i, 'marketing'],
  [/продаж/i, 'sales'],
]

/** Two resumes of the same kind differ in the skills that they leave out. */
export function profileOf(title: string): Profile {
  const role = FIELD_WORDS.find(([words]) => words.test(title))?.[1] ?? 'other'
  const field = FIELDS.find((one) => one.role === role)
  if (!field) throw new Error(`no such field: ${role}`)
  // Leaves out every fourth skill, starting at a place set by the title's length: 8 characters
  // drop indexes 0 and 4, 9 characters drop 3 and 7.
  const skills = field.skills.filter((_, index) => (index + title.length) % 4 > 0)
  return {
    field,
    skills: /аналитик/i.test(title) ? [...new Set(['SQL', 'Excel', 'Метрики', ...skills])] : skills,
    level: /ведущ|руковод|lead/i.test(title) ? 4 : /старш|senior/i.test(title) ? 3 : 2,
  }
}

const SAME_FIELD = [
  'Задачи почти те же, что в твоём резюме.',
  'Последние годы ты занимаешься именно этим.',
  'Это твоя профессия, и опыта на такую работу хватает.',
]
const OTHER_FIELD = [
  'Это соседняя профессия: пригодится только часть твоего опыта.',
  'Здесь главное — другая работа, твой опыт поможет лишь отчасти.',
]

const named = (skills: string[]) => skills.slice(0, 3).join(', ')

/**
 * Parts that do not apply are false and get filtered out before joining. The opening depends on
 * the id, so it stays the same for a vacancy.
 */
function reasonFor(isSameField: boolean, id: number, matched: string[], missing: string[], distance: number) {
  const openings = isSameField ? SAME_FIELD : OTHER_FIELD
  return [
    openings[id % openings.length],
    matched.length > 0 && `Из того, что просят, в резюме есть ${named(matched)}.`,
    missing.length > 0 && `Не видно: ${named(missing)}.`,
    distance > 1 && 'Уровень заметно отличается от твоего.',
  ]
    .filter(Boolean)
    .join(' ')
}

/** How well a resume fits a vacancy, and why. Without listed skills there is nothing to compare them with. */
export function fitOf(profile: Profile, vacancy: MarketVacancy) {
  const { tech_stack: asked, experience_level: level, id } = vacancy.shown
  const matched = asked.filter((skill) => profile.skills.includes(skill))
  const missing = asked.filter((skill) => !profile.skills.includes(skill))
  // Compares by identity, so both sides must hold the very same entry of FIELDS; a copy would
  // count as another field.
  const isSameField = vacancy.field === profile.field
  // A vacancy without a level counts as one step away, neither a full match nor a clear mismatch.
  const distance = level ? Math.abs(LEVELS.indexOf(level) - profile.level) : 1
  // With the same field, 3 of 4 skills, one level apart and id 700031, this is 42 + 25.5 + 13 +
  // 1.1 = 81.6. The most it can reach is 99.9, which is cut to 99.
  const score =
    (isSameField ? 42 : 10) +
    (asked.length ? (34 * matched.length) / asked.length : 15) +
    Math.max(0, 21 - distance * 8) +
    (id % 30) / 10
  return {
    score: Math.min(99, Math.round(score * 10) / 10),
    reasoning: reasonFor(isSameField, id, matched, missing, distance),
    matched_skills: asked.length ? matched : null,
    missing_skills: asked.length ? missing : null,
    missing_count: missing.length,
  }
}
