/** A recruiter whom the networking agent has found on LinkedIn. */
export interface Contact {
  id: number
  name: string
  headline: string
  company: string
  profile_url: string
  vacancy_title: string
  status: string
  /**
   * An ISO time, worked out from daysAgo for the samples.
   */
  status_changed_at: string
  note: string
}

/**
 * A sample must have a status and an age in days; the other fields may be left out.
 */
type Seed = Partial<Omit<Contact, 'id' | 'status_changed_at'>> & { status: string; daysAgo: number }

const CONTACTS: Seed[] = [
  {
    name: 'Олег Тимченко',
    headline: 'HR-директор',
    company: 'Студия «Маяк»',
    vacancy_title: 'Ведущий продуктовый аналитик',
    status: 'replied',
    daysAgo: 1,
    note: 'Созвон в четверг в 11:00',
  },
  {
    name: 'Мария Белозёрова',
    headline: 'Lead Recruiter',
    company: 'Живая Карта',
    vacancy_title: 'Продуктовый аналитик',
    status: 'accepted',
    daysAgo: 0.2,
  },
  {
    name: 'Константин Преображенский-Верхоянский',
    headline: 'Talent Acquisition Partner, Data & Analytics, Central and Eastern Europe',
    company: 'Meridian Freight',
    vacancy_title: 'Data Analyst',
    status: 'accepted',
    daysAgo: 3.4,
    note: 'Просил написать после отпуска',
  },
  { name: 'Anna Lindqvist', headline: 'Tech Recruiter', company: 'Quietbridge', status: 'sent', daysAgo: 5 },
  { headline: 'IT Recruiter', status: 'followup_uncertain', daysAgo: 8 },
]

/**
 * The empty defaults stand before the spread, so a sample without a name, like the last one, gets
 * '' instead of undefined. Ids follow the position in the list, from 1, and profile_url uses the
 * same number. An age may be a fraction: 0.2 days is 17,280,000 ms, or 4.8 hours before now.
 */
export const sampleContacts = (now: number): Contact[] =>
  CONTACTS.map(({ daysAgo, ...contact }, index) => ({
    id: index + 1,
    name: '',
    headline: '',
    company: '',
    profile_url: `https://www.linkedin.com/in/recruiter-example-${index + 1}/`,
    vacancy_title: '',
    note: '',
    ...contact,
    status_changed_at: new Date(now - daysAgo * 86_400_000).toISOString(),
  }))
