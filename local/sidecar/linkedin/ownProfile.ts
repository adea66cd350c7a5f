/** The sections that can be written. LinkedIn takes at most so many characters of each text. */
const TEXT_LIMITS = { headline: 220, about: 2600, experience: 2000 }

type ProfileSection = keyof typeof TEXT_LIMITS | 'skills'
type EntryKind = 'experience' | 'education' | 'languages'

/** Sections and kinds of entries that LinkedIn doesn't save at present. */
export type Refused = readonly (ProfileSection | EntryKind)[]

/** The user's profile on LinkedIn, with everything that was written to it. */
export interface OwnProfile {
  name: string
  headline: string
  about: string
  /** The description of the latest job. It can be written, but not read. */
  experience: string
  skills: string[]
  /** Earlier jobs, education and languages, each as one line. */
  entries: string[]
}

export const sampleProfile = (): OwnProfile => ({
  name: 'Анна Соколова',
  headline: 'Аналитик данных',
  about: 'Ответственная, быстро учусь, люблю данные. Открыта к предложениям.',
  experience: 'Отчёты и витрины данных для продукта.',
  skills: ['Excel', 'SQL', 'Power BI', 'Презентации', 'Tableau'],
  // Texts for the profile come in both languages.
  entries: ['Русский', 'Russian'],
})

type Sections = Partial<Record<keyof typeof TEXT_LIMITS, string> & { skills: string[] }>

/** Writes one section after the other, and stops at the first that LinkedIn refuses. */
export function writeSections(
  profile: OwnProfile,
  refused: Refused,
  sections: Sections,
): { ok: boolean; applied: ProfileSection[]; error?: string } {
  const applied: ProfileSection[] = []
  for (const section of ['headline', 'about', 'experience', 'skills'] as const) {
    const value = sections[section]
    if (value === undefined) continue
    const isTooLong =
      typeof value === 'string' && section !== 'skills' && [...value].length > TEXT_LIMITS[section]
    if (isTooLong || refused.includes(section)) return { ok: false, applied, error: `${section}_not_saved` }
    if (typeof value === 'string') Object.assign(profile, { [section]: value })
    else addNew(profile.skills, value)
    applied.push(section)
  }
  return { ok: true, applied }
}

type Entries = Record<EntryKind, Record<string, unknown>[]>

/** Adds entries that the profile doesn't have yet, kind by kind. With `dryRun` it only says what it would add. */
export function addEntries(
  profile: OwnProfile,
  refused: Refused,
  entries: Entries,
  dryRun: boolean,
): { ok: boolean; dry_run: boolean; added: string[]; skipped: string[]; error?: string } {
  const result = { ok: true, dry_run: dryRun, added: [] as string[], skipped: [] as string[] }
  for (const kind of ['experience', 'education', 'languages'] as const) {
    if (entries[kind].length && refused.includes(kind))
      return { ...result, ok: false, error: `${kind}_dom_changed` }
    const names = entries[kind].map(entryName).filter(Boolean)
    const fresh = names.filter((name) => !has(profile.entries, name))
    result.added.push(...fresh)
    result.skipped.push(...names.filter((name) => !fresh.includes(name)))
    if (!dryRun) addNew(profile.entries, fresh)
  }
  return result
}

function entryName({ title, company, school, name }: Record<string, unknown>): string {
  return [title, company, school, name].filter((part) => typeof part === 'string' && part).join(' — ')
}

const has = (list: string[], text: string) => list.some((item) => item.toLowerCase() === text.toLowerCase())

function addNew(list: string[], texts: string[]): void {
  for (const text of texts) if (!has(list, text)) list.push(text)
}
