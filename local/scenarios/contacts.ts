/*
 * Provides the networking contacts with which the everyday scenario starts. Each entry gives a
 * status and the number of days since each event, and `person` turns these into a full contact
 * with ISO timestamps. The final `map` numbers them by position. The dates are computed once, when
 * the module loads, so they age while the process runs.
 */
import type { Contact } from '../sidecar/networking/contacts'
import { profileUrl } from '../sidecar/networking/people'

/**
 * Days of exactly 24 hours counted back from now, not calendar days: 3 gives the same time of day
 * in UTC, 259,200,000 ms ago.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

/**
 * A missing key means that the event never happened. Nothing checks these against the status, so
 * whoever adds a person has to keep the two consistent: `followup_sent`, for example, comes with
 * `invited`, `accepted` and `followedUp`, each a smaller number than the one before.
 */
type Past = Partial<Record<'invited' | 'accepted' | 'followedUp' | 'replied', number>>

/** `past` says how many days ago something happened. */
function person(
  [name, slug, headline]: [string, string, string],
  status: Contact['status'],
  past: Past = {},
  texts: Partial<Pick<Contact, 'note' | 'followup' | 'bump'>> = {},
): Omit<Contact, 'id'> {
  // Compares with undefined instead of testing for a falsy value, so that 0 means "just now" and
  // not "never".
  const at = (days: number | undefined) => (days === undefined ? null : daysAgo(days))
  // `texts` is spread last so that it replaces the blank texts above it; its type lets it touch
  // nothing else. A person without `past`, such as a pending one, gets null for all four dates.
  // The id is left out here and comes from the position in the list, so inserting someone in the
  // middle renumbers everyone after them.
  return {
    name,
    headline,
    profile_url: profileUrl(slug),
    status,
    note: '',
    followup: '',
    bump: '',
    sequence: 'cold_recruiter',
    invited_at: at(past.invited),
    accepted_at: at(past.accepted),
    followed_up_at: at(past.followedUp),
    replied_at: at(past.replied),
    ...texts,
  }
}

/** Some weeks of networking: a person at every stage. */
export const CONTACTS: Contact[] = [
  person(['Олег Ветров', 'oleg-vetrov', 'HR-директор · Северный банк'], 'done', {
    invited: 24,
    accepted: 23,
    followedUp: 22,
    replied: 21,
  }),
  person(['Grace Nakamura', 'grace-nakamura', 'Talent Partner, Data'], 'skipped'),
  person(['Семён Агапов', 'semyon-agapov', 'Рекрутёр'], 'withdrawn', { invited: 30 }),
  person(['Анастасия Рудакова', 'anastasia-rudakova', 'IT-рекрутёр · Точка Роста'], 'sent', { invited: 3 }),
  person(['Виктор Демченко', 'viktor-demchenko', 'Recruiter · Высота'], 'sent', { invited: 3 }),
  person(
    ['Ольга Чен', 'olga-chen', 'IT-рекрутёр · Маяк Маркет'],
    'followup_uncertain',
    { invited: 6, accepted: 4, followedUp: 1 },
    { followup: 'Ольга, спасибо за контакт! Ищу роль аналитика данных, резюме могу прислать сюда.' },
  ),
  person(['Sofia Almeida', 'sofia-almeida', 'Sourcer, Analytics'], 'followup_sent', {
    invited: 8,
    accepted: 5,
    followedUp: 2,
  }),
  person(
    ['Jonas Lindqvist', 'jonas-lindqvist', 'Recruiter, Nordics'],
    'bump_ready',
    { invited: 14, accepted: 12, followedUp: 9 },
    {
      followup: 'Thanks for connecting, Jonas! Are you hiring analysts this autumn?',
      bump: 'Jonas, just a short reminder in case my note got buried. Happy to share two case studies on logistics analytics.',
    },
  ),
  person(['Ирина Соболь', 'irina-sobol', 'HR · Линия Доставки'], 'replied', {
    invited: 10,
    accepted: 9,
    followedUp: 7,
    replied: 1,
  }),
  person(
    ['Мария Ланская', 'maria-lanskaya', 'HRBP · Маяк Маркет'],
    'accepted',
    { invited: 5, accepted: 1 },
    {
      followup:
        'Мария, спасибо, что приняли приглашение! Подскажите, пожалуйста, планируете ли вы набор в аналитику логистики этой осенью? Могу прислать резюме и два коротких кейса.',
    },
  ),
  person(
    ['Дмитрий Орловский', 'dmitry-orlovsky', 'Recruiter · Северный банк'],
    'confirmed',
    {},
    {
      note: 'Дмитрий, здравствуйте! Ищу команду, где аналитика помогает решать, а не отчитываться. Будет здорово остаться на связи.',
    },
  ),
  person(
    ['Екатерина Вознесенская', 'ekaterina-voznesenskaya', 'Senior IT Recruiter · Линия Доставки'],
    'pending',
    {},
    {
      note: 'Екатерина, здравствуйте! Вижу, что вы набираете аналитиков в логистику. Я четыре года строю отчётность для складов и закупок — SQL, Python, A/B. Буду рада быть на связи, если появится подходящая роль.',
    },
  ),
  person(
    ['Артём Кан', 'artyom-kan', 'Talent Acquisition Partner, Data & ML'],
    'pending',
    {},
    {
      note: 'Артём, добрый день! Прочитала ваш пост о найме аналитиков без тестовых заданий — редкая и здравая позиция. Ищу продуктовую команду с данными о доставке, хотела бы познакомиться.',
    },
  ),
  person(
    [
      'Константин Александрович Верхоглядов-Северский',
      'k-verkhoglyadov-seversky',
      'Руководитель направления подбора технических специалистов, международные рынки и релокация',
    ],
    'pending',
    {},
    {
      note: 'Константин, здравствуйте! Откликнулась на роль аналитика данных в вашей команде. Буду рада ответить на вопросы напрямую.',
    },
  ),
].map((contact, index) => ({ id: index + 1, ...contact }))
