import { setTimeout as wait } from 'node:timers/promises'
import { flag, listOf, optional, record, text } from '../../shared/fields'
import type { Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import type { Board } from '../state/UserState'

const TOOL_MS = 1200

const SECTIONS = {
  name: 'Anna Sokolova',
  headline: 'Data Analyst | Product & Marketing Analytics',
  about:
    'Six years in product analytics: from the first question to a dashboard that people open every morning. I like clear metrics, honest experiments and short reports.',
  skills: ['SQL', 'Python', 'A/B testing', 'Tableau', 'Product metrics'],
}

const HH_RESUME = `Анна Соколова
Аналитик данных, Москва, готова к удалённой работе

Опыт работы — 6 лет 4 месяца
«Тёплый Стек», старший аналитик данных: витрины, A/B-тесты, отчёты для продукта.
«Мост Телеком», аналитик: отток клиентов, прогноз выручки.

Навыки: SQL, Python, Tableau, статистика, английский B2`

/** Tools that read or edit the user's profiles on the boards. Each uses the browser for a moment. */
export function profileTools(routes: Router, sidecar: Sidecar, onFree: () => void): void {
  async function withBrowser<T extends object>(
    board: Board,
    work: () => T,
  ): Promise<T | { ok: false; error: string }> {
    if (sidecar.isBrowserBusy) throw refuse(409, 'run_active')
    if (!sidecar.user.sessions.includes(board)) return { ok: false, error: `no_${board}_session` }
    sidecar.browserUse = 'tool'
    try {
      await wait(TOOL_MS / Math.max(1, sidecar.pace.speed))
      return work()
    } finally {
      sidecar.browserUse = null
      onFree()
    }
  }
  const confirmed = (isConfirmed: boolean) => {
    if (!isConfirmed) throw refuse(422, 'not_confirmed')
  }

  routes
    .on('POST', '/linkedin/profile-scrape', () =>
      withBrowser('linkedin', () => {
        const { name, headline, about, skills } = SECTIONS
        return { ok: true, text: [name, headline, '', about, '', `Skills: ${skills.join(', ')}`].join('\n') }
      }),
    )
    .on('POST', '/linkedin/profile-sections', () =>
      withBrowser('linkedin', () => ({ ok: true, sections: SECTIONS })),
    )
    .on('POST', '/hh/resume-pull', () => withBrowser('hh', () => ({ ok: true, text: HH_RESUME })))
    .on('POST', '/linkedin/profile-apply', (call) => {
      const { confirmed: isConfirmed, ...sections } = readBody(call, {
        confirmed: flag(),
        headline: optional(text()),
        about: optional(text()),
        experience: optional(text()),
        skills: optional(listOf(text())),
      })
      confirmed(isConfirmed)
      return withBrowser('linkedin', () => ({ ok: true, applied: Object.keys(sections) }))
    })
    .on('POST', '/linkedin/profile-add', (call) => {
      const body = readBody(call, {
        confirmed: flag(),
        dry_run: flag(),
        experience: listOf(record()),
        education: listOf(record()),
        languages: listOf(record()),
      })
      confirmed(body.confirmed)
      const entries = [...body.experience, ...body.education, ...body.languages]
      const names = entries.flatMap(({ title, school, name }) =>
        [title, school, name].filter((value) => typeof value === 'string').slice(0, 1),
      )
      return withBrowser('linkedin', () => ({ ok: true, dry_run: body.dry_run, added: names, skipped: [] }))
    })
}
