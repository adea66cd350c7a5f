/*
 * Registers routes that read, rewrite and extend the LinkedIn profile kept in the user's state,
 * and one that returns a fixed hh resume. Their work goes through withBrowser, which queues it
 * behind earlier tools, and then through use, which checks the board, holds the browser for a
 * moment and runs the work. The two editing routes demand a confirmation before they queue, and
 * save when the work is done.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { profileTextFromSections } from '../../../shared/src/lib/linkedinProfileText'
import { flag, listOf, optional, record, text } from '../../shared/fields'
import type { Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import type { Board } from '../state/UserState'
import { addEntries, writeSections } from './ownProfile'

const TOOL_MS = 1200

const HH_RESUME = `Анна Соколова
Аналитик данных, Москва, готова к удалённой работе

Опыт работы — 6 лет 4 месяца
«Тёплый Стек», старший аналитик данных: витрины, A/B-тесты, отчёты для продукта.
«Мост Телеком», аналитик: отток клиентов, прогноз выручки.

Навыки: SQL, Python, Tableau, статистика, английский B2`

/** Tools that read or edit the user's profiles on the boards. Each uses the browser for a moment. */
export function profileTools(routes: Router, sidecar: Sidecar, onFree: () => void): void {
  let lastTool: Promise<unknown> = Promise.resolve()

  /** Waits for other tools. A run on the same board can take hours, so it is no use waiting for it. */
  function withBrowser<T extends object>(board: Board, work: () => T) {
    // The checks in use run when the tool's turn comes, not when the request arrives, because the
    // board's state may change while it waits.
    const answer = lastTool.then(() => use(board, work))
    // The queue keeps a version that can't reject, or one refused tool would make all later ones
    // fail without running. The caller still gets the original promise with its error.
    lastTool = answer.catch(() => {})
    return answer
  }

  async function use<T extends object>(
    board: Board,
    work: () => T,
  ): Promise<T | { ok: false; error: string }> {
    // Both checks come before the browser is marked as used, so a refused tool neither clears the
    // mark nor calls onFree.
    if (sidecar.isBusyOn(board)) throw refuse(409, 'run_active')
    if (!sidecar.user.sessions.includes(board)) return { ok: false, error: `no_${board}_session` }
    sidecar.browserUse = 'tool'
    try {
      // A speed below 1 counts as 1: at 0 the wait is 1200 ms, at 50 it is 24 ms.
      await wait(TOOL_MS / Math.max(1, sidecar.pace.speed))
      return work()
    } finally {
      // This also runs when the work throws, or the browser would stay marked as used.
      sidecar.browserUse = null
      onFree()
    }
  }
  // Leaves out the experience text, which can be written but not read back. It is called inside
  // the queued work, so it sees what earlier tools wrote.
  const ownSections = () => {
    const { name, headline, about, skills } = sidecar.user.linkedinProfile
    return { name, headline, about, skills }
  }
  const confirmed = (isConfirmed: boolean) => {
    if (!isConfirmed) throw refuse(422, 'not_confirmed')
  }

  routes
    .on('POST', '/linkedin/profile-scrape', () =>
      withBrowser('linkedin', () => {
        const text = profileTextFromSections(ownSections())
        return text ? { ok: true, text } : { ok: false, error: 'empty' }
      }),
    )
    .on('POST', '/linkedin/profile-sections', () =>
      withBrowser('linkedin', () => ({ ok: true, sections: ownSections() })),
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
      return withBrowser('linkedin', () => {
        const answer = writeSections(sidecar.user.linkedinProfile, sidecar.user.linkedinRefuses, sections)
        // Saved even if the answer is not ok: sections written before the refused one stay in the
        // profile.
        sidecar.save()
        return answer
      })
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
      return withBrowser('linkedin', () => {
        // A dry run goes through the same queue and checks, but leaves the profile unchanged. If a
        // later kind is refused, entries of the kinds before it have already been added.
        const answer = addEntries(
          sidecar.user.linkedinProfile,
          sidecar.user.linkedinRefuses,
          body,
          body.dry_run,
        )
        sidecar.save()
        return answer
      })
    })
}
