import { type ProfileText, readProfile } from './profileText'

/** What employers search for when they look for people like the sample user. */
export const KEYWORDS = [
  'SQL',
  'Python',
  'A/B-тесты',
  'ClickHouse',
  'Tableau',
  'Power BI',
  'Продуктовые метрики',
  'Юнит-экономика',
]

const has = (text: string, keyword: string) => text.toLowerCase().includes(keyword.toLowerCase())
const keywordsIn = (text: string) => KEYWORDS.filter((keyword) => has(text, keyword))

/** Whether a section does all it can for the profile to be found. */
const isStrong = {
  headline: ({ headline }: ProfileText) => keywordsIn(headline).length >= 2,
  about: ({ about }: ProfileText) => /\d/.test(about) && keywordsIn(about).length >= 3,
  skills: ({ skills }: ProfileText) => keywordsIn(skills.join('\n')).length === KEYWORDS.length,
}

/** The last points are for a photo and recommendations, which the text doesn't show. */
function score(profile: ProfileText): number {
  const strong = Object.values(isStrong).filter((test) => test(profile)).length
  return (
    20 +
    (profile.headline ? 12 : 0) +
    (profile.about ? 15 : 0) +
    Math.min(profile.skills.length, 5) * 3 +
    strong * 9
  )
}

/** The role that a headline names: the words before the first separator. */
export const roleIn = (headline: string) => headline.split(/[·|—,:]/)[0]?.trim() || 'Аналитик данных'

function aboutFindings({ about }: ProfileText) {
  const issues = [
    !about && 'Раздел пустой: рекрутёр видит только должность',
    about && !/\d/.test(about) && 'Нет ни одной цифры: непонятен масштаб задач',
    keywordsIn(about).length < 3 && 'Нет инструментов, по которым тебя ищут',
    /быстро учусь|ответственн/i.test(about) && 'Качества вместо результатов: так пишет каждый второй',
  ]
  return {
    issues: issues.filter((issue) => issue !== false && issue !== ''),
    suggested_opening: 'Помогаю продуктовым командам решать по данным, а не по привычке.',
  }
}

/** What a recruiter's search makes of the profile. Null when the text is too short to be one. */
export function auditProfile(text: string) {
  if (text.trim().length < 80) return null
  const profile = readProfile(text)
  const { headline, skills } = profile
  const prominent = `${headline}\n${profile.about}`
  const missing = KEYWORDS.filter((keyword) => !has(text, keyword))
  const ranked = skills.filter((skill, place) => place > 2 && KEYWORDS.includes(skill))
  return {
    score: score(profile),
    headline: isStrong.headline(profile)
      ? null
      : {
          suggested: `${roleIn(headline)} · SQL, Python, A/B-тесты · продуктовые метрики`,
          reason: 'Рекрутёры ищут по связке «роль + стек», а сейчас в хедлайне только должность.',
        },
    keywords: {
      missing,
      weak: KEYWORDS.filter((keyword) => has(text, keyword) && !has(prominent, keyword)),
    },
    about: isStrong.about(profile) ? null : aboutFindings(profile),
    skills: { missing: KEYWORDS.filter((keyword) => !has(skills.join('\n'), keyword)), reorder: ranked },
    open_to_work: 'Включи видимость «только для рекрутёров»: профиль попадёт в их отдельный фильтр.',
    completeness: [
      { item: 'Хедлайн', done: headline !== '', hint: 'роль и два-три инструмента' },
      { item: 'Раздел «О себе»', done: profile.about !== '', hint: 'три-четыре абзаца' },
      { item: 'Не меньше пяти навыков', done: skills.length >= 5, hint: 'лучше пятнадцать' },
      { item: 'Рекомендации коллег', done: false, hint: 'попроси двоих, с кем работалось лучше всего' },
    ],
  }
}
