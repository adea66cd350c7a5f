/*
 * Lists the skill tests with the active account's results, starts a run and reports on it. The run
 * is kept on the person, not on the account, and stays there after it ends until another replaces
 * it. Since a run stores its result only when its status is read, all three endpoints read it, the
 * start by way of alive.
 */
import { text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { KIND_LABELS, LEVEL_LABELS, SKILL_TESTS, variantKey } from './catalogue'
import { SkillTestRun } from './SkillTestRun'

/** The job board's skill tests, which the AI takes for the user: one at a time. */
export function skillTestEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /skill-tests', {
      answer: (_, { hhAccounts: { active }, skillTest }) => {
        // Also adds a test that has just ended to the account's results.
        skillTest?.status()
        if (!active) return { error: 'no_session' }
        if (!active.valid) return { error: 'session_expired' }
        const items = SKILL_TESTS.map(({ name, variants }, index) => ({
          index,
          name,
          variants: variants.map(({ level, kind }) => {
            // Undefined for a variant with no stored result, which the answer turns into null.
            const result = active.skillTests[variantKey(name, { level, kind })]
            return {
              level,
              kind,
              level_label: LEVEL_LABELS[level],
              kind_label: KIND_LABELS[kind],
              passed: result === 'passed',
              last_status: result ?? null,
            }
          }),
        }))
        return { items }
      },
    }),
    endpoint('POST /skill-tests/start', {
      body: { test_index: whole(0), test_name: text({ min: 1 }), level: text(), kind: text() },
      answer: ({ body }, person) => {
        const { active } = person.hhAccounts
        if (!active) return { error: 'no_session', message: 'Сначала подключи аккаунт HH.' }
        if (!active.valid) return { error: 'session_expired', message: 'Войди в аккаунт HH заново.' }
        // Must come before the check for a failed result: reading alive stores the outcome of a
        // run that has just ended. A finished run, or one without a resume, does not block a new
        // one.
        if (person.skillTest?.alive) return { error: 'already_active' }
        const test = SKILL_TESTS[body.test_index]
        const variant = test?.variants.find(({ level, kind }) => level === body.level && kind === body.kind)
        // The index alone could point to another test if the window shows an old list, so the name
        // must match too. An index past the end leaves variant undefined and ends here as well.
        if (!variant || test?.name !== body.test_name)
          return { error: 'test_changed', message: 'Список тестов на HH изменился. Открой его заново.' }
        if (active.skillTests[variantKey(test.name, variant)] === 'failed')
          return { error: 'retake_later', message: 'HH разрешит пересдать этот тест через месяц.' }
        // The run keeps this account, so its result goes there even if the user switches accounts
        // meanwhile.
        person.skillTest = new SkillTestRun(clock, active, test.name, variant)
        return {}
      },
    }),
    endpoint('GET /skill-tests/status', {
      answer: (_, { skillTest }) => skillTest?.status() ?? { state: 'unknown', progress: 0 },
    }),
  ]
}
