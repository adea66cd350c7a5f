import { everyday } from './default'
import { ANNA, MAIN_ACCOUNT, NEWCOMER, resume } from './people'
import type { Scenario } from './Scenario'

const TITLES = [
  'Ведущий аналитик данных',
  'Продуктовый аналитик',
  'Руководитель направления аналитики клиентского опыта и исследований рынка (удалённо, с командировками)',
  'BI-аналитик',
  'Системный аналитик',
  'Аналитик маркетинга',
  'Data Analyst',
  'Преподаватель курса «Анализ данных»',
  'Аналитик',
  'Аналитик',
]

/**
 * What was chosen is no longer there: the model for letters is retired, the one for reviews fails for a while, and the
 * chosen resume is deleted. The other accounts have one resume, none, blocked ones, and an expired session.
 */
export const staleChoices: Scenario = {
  ...everyday,
  service: {
    people: [
      {
        ...ANNA,
        settings: { ...ANNA.settings, apply_model: 'gpt-5.2-vega', llm_model: 'pero-xl' },
        hhAccounts: [
          {
            ...MAIN_ACCOUNT,
            resumes: TITLES.map((title, index) => resume(`5d1e${index}c07ff0b7e40`, title)),
            selectedResume: resume('deadbeefff0b7e40', '').url,
          },
          {
            identity: '79991234567',
            label: 'Подработка',
            resumes: [resume('77aa10b2ff0b7e41', 'Аналитик')],
          },
          { identity: '79991234568', label: 'Новый' },
          {
            identity: '79991234569',
            label: 'Старый',
            resumes: [resume('77aa10b2ff0b7e42', 'Аналитик')],
            resumesBlocked: true,
          },
          { identity: 'sokolova.work@example.com', label: 'Рабочий', valid: false },
        ],
      },
      NEWCOMER,
    ],
  },
}
