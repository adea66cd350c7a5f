/*
 * Supplies the texts and odds from which `createApplication` puts together sample applications.
 * Titles are looked up by platform and obstacles by status and then platform, so a new platform
 * needs an entry in each. An obstacle is stored in `cover_letter`, where `manualSteps` searches it
 * for phrases such as "required questions"; rewording one can take its application off the user's
 * list. `answerOf` subtracts the shares of `ANSWERS` in turn from a lot below 1000: 0 and 1 give
 * an offer, 2 to 6 an interview, and from 467 on there is no answer.
 */
import type { Outcome } from './Application'

/** What the sample user applies for: the first titles most often. */
export const TITLES = {
  hh: [
    'Продуктовый аналитик',
    'Аналитик данных',
    'Ведущий аналитик данных',
    'BI-аналитик',
    'Старший аналитик клиентского опыта',
    'Аналитик A/B-тестов',
    'Маркетинговый аналитик',
    'Аналитик данных в команду логистики и складской автоматизации',
    'Системный аналитик',
    'Руководитель группы аналитики',
    'Аналитик ценообразования',
    'Финансовый аналитик',
    'Аналитик DWH',
    'Аналитик в антифрод',
    'Продуктовый аналитик, подписка',
    'Руководитель направления аналитики клиентского опыта и исследований рынка',
    'Веб-аналитик',
  ],
  linkedin: [
    'Data Analyst',
    'Product Analyst',
    'Senior Data Analyst',
    'Analytics Engineer',
    'Senior Product Analyst, Growth',
    'Business Intelligence Analyst',
    'Marketing Data Analyst',
    'Head of Analytics',
    'Lead Product Analyst, Subscriptions and Payments (Remote, EMEA)',
  ],
  avito: [
    'Аналитик продаж',
    'Аналитик',
    'Специалист по отчётности',
    'Аналитик маркетплейсов',
    'Экономист-аналитик',
    'Аналитик (удалённо, Excel и SQL)',
  ],
}

/**
 * Letters for HH and Avito, used only when an application was sent; some of those get an empty
 * letter instead. The line breaks are part of the stored text. The dice start from a fixed number,
 * so adding, removing or moving a letter can change which one a sample application gets.
 */
export const LETTERS = [
  'Здравствуйте!\n\nШесть лет занимаюсь продуктовой аналитикой: веду дерево метрик, планирую эксперименты и объясняю их итоги тем, кто не любит графики. В вашей вакансии откликнулась задача про удержание: в прошлой команде мы подняли его на 9 % за полгода.\n\nБуду рада обсудить задачи. Готова выйти через две недели.\n\nАнна Соколова',
  'Добрый день!\n\nУвидела, что вам нужен человек, который наведёт порядок в отчётах. Последние два года делаю именно это: SQL, dbt, Power BI, сорок витрин и ни одной «магической» цифры.\n\nРасскажу подробнее на созвоне.\n\nАнна',
  'Здравствуйте! Интересна ваша вакансия. Работаю с данными шесть лет, из них три — в рознице. Могу начать с небольшого тестового задания.',
]
/**
 * Used for LinkedIn in place of `LETTERS`. It stays a list, though it has one entry, because
 * `createApplication` picks from either in the same way.
 */
export const FOREIGN_LETTERS = [
  'Hello,\n\nI have spent six years in product analytics: metric trees, experiments, and turning their results into decisions. Your team’s focus on retention is what I have worked on most.\n\nI would be glad to talk.\n\nAnna Sokolova',
]

/** What kept an application from being sent. On HH some of it is left for the user to do. */
export const OBSTACLES = {
  skipped: {
    hh: [
      'Соответствие резюме ниже порога',
      'Слово-исключение в названии: «продажи»',
      'Не прошла AI-фильтр: вакансия про продажи, а не про аналитику',
      'Skipped: required questions',
      'Компания в чёрном списке',
      'Skipped: HH response form needs manual completion',
      'Skipped: change-resume-visibility-denied',
      'Skipped: HH requires additional profile data',
    ],
    linkedin: ['Skipped: direct apply', 'Соответствие резюме ниже порога', 'Skipped: required questions'],
    avito: ['Работодатель закрыл чат', 'Вакансия снята с публикации'],
  },
  error: {
    hh: [
      'Could not confirm application: response button still visible after 20 s',
      'Configured resume could not be selected on HH',
      'Apply timed out after 30000 ms',
      'Form validation: required field is empty',
    ],
    linkedin: ['Apply timed out after 30000 ms', 'Submit button not found'],
    avito: ['Страница вакансии не загрузилась'],
  },
  already_applied: {
    hh: ['Отклик на эту вакансию уже был'],
    linkedin: ['Already applied on LinkedIn'],
    avito: ['Отклик на эту вакансию уже был'],
  },
}

/**
 * Goes with a match score: an application without a score has no reasoning, and some with a score
 * have none either. The text is picked without looking at the score, so a high number can stand
 * beside a lukewarm text.
 */
export const REASONING = [
  'Опыт в продуктовой аналитике и SQL полностью закрывает требования. Не хватает ClickHouse, но он указан как желательный.',
  'Совпадают A/B-тесты, Python и опыт в рознице. Вакансия просит управлять командой из пяти человек, в резюме этого мало.',
  'Навыки подходят частично: основная работа — отчётность в 1С, которой в резюме нет.',
  'Почти все ключевые навыки на месте, зарплата в нужных пределах, формат удалённый.',
]

/**
 * Given only to some sent applications, and not to those on Avito; the others have an empty list.
 * The entries are stored as they stand, so `question` and `answer` are also the field names in
 * `questionnaire_answers`. The last one is long in both fields, unlike the short ones before it.
 */
export const QUESTIONS = [
  { question: 'Ваши зарплатные ожидания?', answer: 'От 250 000 ₽ на руки' },
  { question: 'Есть ли опыт работы с ClickHouse?', answer: 'Полгода, витрины для отчётов по продажам' },
  { question: 'Когда готовы выйти?', answer: 'Через две недели' },
  {
    question: 'Расскажите об эксперименте, результат которого вас удивил. Что вы сделали дальше?',
    answer:
      'Скидка за возвращение снизила удержание: её стали ждать. Мы убрали скидку и предупредили тех, кто на неё рассчитывал.',
  },
]

/** How often employers answer in each way, out of a thousand applications. Nobody has answered the others yet. */
export const ANSWERS: [Outcome, number][] = [
  ['offer', 2],
  ['interview', 5],
  ['invited', 10],
  ['declined', 160],
  ['viewed', 290],
]
