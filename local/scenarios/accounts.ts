import { everyday } from './default'
import { ANNA, MAIN_ACCOUNT, NEWCOMER, RADARS, resume } from './people'
import type { Scenario } from './Scenario'

/** HH accounts in every possible state. */
export const accounts: Scenario = {
  ...everyday,
  service: {
    people: [
      {
        ...ANNA,
        hhAccounts: [
          MAIN_ACCOUNT,
          {
            identity: '79991234567',
            label: 'Аналитика',
            used: 200,
            pausedUntil: Date.now() + 60 * 60 * 1000,
            resumes: [{ url: 'https://hh.ru/resume/77aa10b2ff0b7e41', title: 'Аналитик данных' }],
          },
          { identity: 'sokolova.work@example.com', valid: false },
          { identity: 'vk:id48210377', displayName: 'Анна С.', used: 176 },
          { identity: MAIN_ACCOUNT.identity, valid: false, duplicateOf: 1 },
        ],
        radars: [
          ...RADARS,
          { name: 'Аналитик в банк', query: 'аналитик AND банк', account: 1 },
          {
            name: 'Системный аналитик',
            query: 'системный аналитик',
            selected_resume_url: resume('77aa10b2ff0b7e43', '').url,
            account: 2,
          },
          { query: 'BI-разработчик', mode: 'notify', account: 2 },
        ],
      },
      NEWCOMER,
    ],
  },
}
