/*
 * Holds the two sources of an imported LinkedIn profile. One is a ready profile for each language,
 * the other a conversion of the draft that the user made in the resume builder. Both have the same
 * shape, so the import endpoint can return either in the same field. What a builder draft doesn't
 * provide is filled with empty strings or an empty list, not left out.
 */
import type { BuilderRun } from '../resumeBuilder/BuilderRun'

/**
 * All fields are strings, and an unknown one is empty, so a reader needs no null checks.
 */
interface Position {
  title: string
  company: string
  /**
   * Ready to show, such as `2020 – 2022`. A job without an end has a word in place of the second
   * year, in the profile's language.
   */
  period: string
  location: string
  /**
   * May hold several lines, separated by `\n`.
   */
  description: string
}

/** A LinkedIn profile written from a resume. */
interface ProfileDraft {
  headline: string
  /**
   * Paragraphs are separated by an empty line in the ready profiles; a draft's text is passed on
   * as it is.
   */
  about: string
  /** The current job comes first. */
  experience: Position[]
  /**
   * The order matters for a builder draft: the first four also go into its headline.
   */
  skills: string[]
  /**
   * From a builder draft, `degree` is always empty, `field` is the faculty if there is one, and
   * `period` is a single year or empty.
   */
  education: { school: string; degree: string; field: string; period: string }[]
  /**
   * The level is free text in the profile's language, such as `Native` or `родной`. A builder
   * draft gives an empty list.
   */
  languages: { name: string; level: string }[]
}

/**
 * The import request accepts the same two values. A new language needs its own entry in
 * `RESUME_PROFILES`, which the `Record` type enforces, and its own word for a current job in
 * `profileOfDraft`, which nothing enforces: there, everything but `en` gets the Russian word.
 */
export type Language = 'en' | 'ru'

/** What the AI makes of the sample user's resume. */
export const RESUME_PROFILES: Record<Language, ProfileDraft> = {
  en: {
    headline: 'Senior Data Analyst · Product Metrics, A/B Testing, SQL, Python',
    about:
      'I help product teams decide on data rather than on habit.\n\nOver six years I have gone from ad-hoc reports to data marts that the whole product relies on. What I enjoy most is the moment when a meeting stops arguing about numbers and starts talking about users.\n\nSQL, Python, Tableau, statistics.',
    experience: [
      {
        title: 'Senior Data Analyst',
        company: 'Tyoply Stek',
        period: '2022 – present',
        location: 'Moscow, remote',
        description:
          'Own the product’s data marts and reports.\nRun A/B tests from hypothesis to decision, and explain the outcome in plain words.',
      },
      {
        title: 'Data Analyst',
        company: 'Most Telecom',
        period: '2020 – 2022',
        location: 'Moscow',
        description: 'Forecast churn and revenue for the subscriber base.',
      },
    ],
    skills: [
      'SQL',
      'Python',
      'A/B Testing',
      'Tableau',
      'Statistics',
      'Product Analytics',
      'Data Marts',
      'Churn Analysis',
      'Forecasting',
    ],
    education: [
      {
        school: 'Institute of Applied Mathematics',
        degree: 'Bachelor',
        field: 'Statistics',
        period: '2016 – 2020',
      },
    ],
    languages: [
      { name: 'Russian', level: 'Native' },
      { name: 'English', level: 'B2' },
    ],
  },
  ru: {
    headline: 'Старший аналитик данных · продуктовые метрики, A/B-тесты, SQL, Python',
    about:
      'Помогаю продуктовым командам решать по данным, а не по привычке.\n\nЗа шесть лет — путь от отчётов по запросу до витрин, на которые опирается весь продукт. Больше всего люблю момент, когда на встрече перестают спорить о цифрах и начинают говорить о людях.\n\nSQL, Python, Tableau, статистика.',
    experience: [
      {
        title: 'Старший аналитик данных',
        company: 'Тёплый Стек',
        period: '2022 – сейчас',
        location: 'Москва, удалённо',
        description:
          'Отвечаю за витрины данных и отчёты продукта.\nВеду A/B-тесты от гипотезы до решения и объясняю результат простыми словами.',
      },
      {
        title: 'Аналитик данных',
        company: 'Мост Телеком',
        period: '2020 – 2022',
        location: 'Москва',
        description: 'Прогнозы оттока и выручки по абонентской базе.',
      },
    ],
    skills: [
      'SQL',
      'Python',
      'A/B-тесты',
      'Tableau',
      'Статистика',
      'Продуктовая аналитика',
      'Витрины данных',
      'Анализ оттока',
      'Прогнозирование',
    ],
    education: [
      {
        school: 'Институт прикладной математики',
        degree: 'Бакалавр',
        field: 'Статистика',
        period: '2016 – 2020',
      },
    ],
    languages: [
      { name: 'Русский', level: 'родной' },
      { name: 'Английский', level: 'B2' },
    ],
  },
}

/** The draft of the resume builder as a profile. Its texts stay in the language in which the user wrote them. */
export function profileOfDraft(
  { title, about, skills, experience, education }: NonNullable<BuilderRun['draft']>,
  lang: Language,
): ProfileDraft {
  // The title `Analyst` with the skills SQL, Python, Tableau, Airflow and dbt gives `Analyst ·
  // SQL, Python, Tableau, Airflow`. `filter(Boolean)` drops an empty title or skill list, so no
  // separator is left hanging. `lang` affects only the period of a job without an end: a start in
  // 2020 becomes `2020 – present` or `2020 – сейчас`. `skills` is the array that was passed in,
  // not a copy, so a caller that changes the result changes that array too.
  return {
    headline: [title, skills.slice(0, 4).join(', ')].filter(Boolean).join(' · '),
    about,
    skills,
    experience: experience.map(({ position, company, start, end, description }) => ({
      title: position,
      company,
      period: `${start.year} – ${end?.year ?? (lang === 'en' ? 'present' : 'сейчас')}`,
      location: '',
      description,
    })),
    education: education.map(({ institution, faculty, year }) => ({
      school: institution,
      degree: '',
      field: faculty ?? '',
      period: year ? String(year) : '',
    })),
    languages: [],
  }
}
