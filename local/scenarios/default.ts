import { CONTACTS } from './contacts'
import { DRAFTS } from './drafts'
import { ANNA, NEWCOMER } from './people'
import type { Scenario } from './Scenario'

/** An ordinary day: two connected boards, one active run, one queued and some finished. */
export const everyday: Scenario = {
  service: { people: [ANNA, NEWCOMER] },
  sidecar: {
    sessions: ['hh', 'linkedin'],
    hhAccounts: [
      { display_name: 'Анна Соколова', hh_email: 'anna.sokolova@example.com', label: 'Основной — аналитика' },
      {
        display_name: 'Анна Соколова',
        hh_email: 'a.sokolova.work@example.com',
        cover_letter_mode: 'fixed',
        fixed_cover_letter:
          'Здравствуйте! Шесть лет занимаюсь продуктовой аналитикой и буду рада обсудить задачи.',
      },
    ],
    runs: [
      { board: 'hh', query: 'продуктовый аналитик', target: 25, startedMinutesAgo: 1530, tookMinutes: 41 },
      {
        board: 'linkedin',
        query: 'Data Analyst',
        target: 12,
        startedMinutesAgo: 1340,
        tookMinutes: 9,
        check: true,
      },
      {
        board: 'linkedin',
        query: 'Product Analyst',
        target: 15,
        startedMinutesAgo: 190,
        tookMinutes: 14,
        noResume: true,
      },
      { board: 'hh', query: 'аналитик данных', target: 20, startedMinutesAgo: 12, steps: 13 },
      { board: 'hh', query: 'BI-аналитик', target: 15, startedMinutesAgo: 4 },
    ],
    drafts: DRAFTS,
    saved: {
      contacts: CONTACTS,
      serverBlacklist: ['Агрохолдинг «Зелёная долина»'],
      filters: { hh: { salary_min: 150_000, work_format: 'REMOTE,HYBRID', search_mode: 'strict' } },
    },
  },
}
