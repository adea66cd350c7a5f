/*
 * Drives the vacancy count with fake timers and a fetcher whose answers the test gives by hand.
 * That makes it possible to change the query, the filters or the switch while a request is
 * running, and to check that its late answer is dropped. The query, filters and switch are shared
 * and reset before each preview starts, because the preview reads them immediately.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref } from 'vue'
import type { CountPreview } from '@shared/api'
import { freshFilters } from '@shared/lib/accountFilters'
import { useVacancyCountPreview } from './useVacancyCountPreview'

const scope = effectScope()
const query = ref('')
const enabled = ref(true)
const filters = reactive(freshFilters())
/**
 * One entry per request, in the order asked; calling it settles that request.
 */
let answers: ((answer: CountPreview | Error) => Promise<void>)[]
const fetcher = vi.fn(
  () =>
    new Promise<CountPreview>((resolve, reject) => {
      answers.push(async (answer) => {
        if (answer instanceof Error) reject(answer)
        else resolve(answer)
        // Lets the code that awaits the answer finish before the test looks at the state.
        await vi.advanceTimersByTimeAsync(0)
      })
    }),
)

async function type(text: string, pause = 0) {
  query.value = text
  // The watcher runs on the next tick and starts the pause, so the timers may only move after it.
  await nextTick()
  await vi.advanceTimersByTimeAsync(pause)
}

const start = () => scope.run(() => useVacancyCountPreview(query, filters, { fetcher, enabled }))!
let preview: ReturnType<typeof start>

beforeEach(() => {
  vi.useFakeTimers()
  answers = []
  query.value = ''
  // Changes the same reactive object, since the preview holds on to it.
  Object.assign(filters, freshFilters())
  enabled.value = true
  preview = start()
})
afterEach(() => {
  preview.dispose()
  vi.useRealTimers()
})

it('asks once when the typing pauses, and shows what empties the search', async () => {
  await type('  ', 5000)
  expect(preview.loading).toBe(false)
  // Each pause of 700 ms is shorter than the 800 ms needed, so every change starts the wait anew.
  // The 100 ms below complete it.
  for (const text of ['а', 'ан', ' аналитик ']) await type(text, 700)
  expect(fetcher).not.toHaveBeenCalled()
  expect(preview.loading).toBe(true)
  await vi.advanceTimersByTimeAsync(100)
  expect(fetcher.mock.calls).toEqual([
    [{ query: 'аналитик', filters: expect.objectContaining({ search_mode: 'strict', salary_min: null }) }],
  ])
  const culprit = { key: 'salary', label: 'Зарплата' }
  await answers[0]!({ ok: true, count: 0, culprit })
  expect(preview).toMatchObject({ count: 0, culprit, loading: false, error: '' })
})

it('never asks twice at once: a change waits for the running request, whose answer is dropped', async () => {
  await type('аналитик', 800)
  filters.salary_min = 500
  // The pause after the filter change runs out during the first request, which only marks that
  // another count is due.
  await type('аналитик', 3000)
  expect(fetcher).toHaveBeenCalledTimes(1)
  await answers[0]!({ ok: true, count: 7 })
  expect(preview).toMatchObject({ count: null, loading: true })
  await vi.advanceTimersByTimeAsync(800)
  expect(fetcher).toHaveBeenCalledTimes(2)
  await answers[1]!({ ok: true, count: 3, fresh_count: 2 })
  expect(preview).toMatchObject({ count: 3, freshCount: 2, loading: false })
  await vi.advanceTimersByTimeAsync(5000)
  expect(fetcher).toHaveBeenCalledTimes(2)
})

it('asks a busy server three times; the retry then asks at once', async () => {
  await type('аналитик', 800)
  // One request and two retries, each 800 ms after a busy answer. The third busy answer ends in
  // the error.
  for (const attempt of [0, 1, 2]) {
    expect(preview.loading).toBe(true)
    await answers[attempt]!({ ok: false, error: 'busy' })
    await vi.advanceTimersByTimeAsync(800)
  }
  expect(fetcher).toHaveBeenCalledTimes(3)
  expect(preview).toMatchObject({ loading: false, error: expect.stringContaining('Не удалось') })
  preview.refresh()
  await vi.advanceTimersByTimeAsync(0)
  expect(fetcher).toHaveBeenCalledTimes(4)
  await answers[3]!({ ok: true, count: 5 })
  expect(preview).toMatchObject({ count: 5, error: '' })
})

// Success without a number, another error and a rejected request all fail without a retry.
it.each([[{ ok: true }], [{ ok: false, error: 'other' }], [new Error('offline')]])(
  'says at once that the count failed: %o',
  async (answer) => {
    await type('аналитик', 800)
    await answers[0]!(answer)
    expect(preview).toMatchObject({
      loading: false,
      count: null,
      error: expect.stringContaining('Не удалось'),
    })
  },
)

it('stops while it is switched off, and for good with its page', async () => {
  await type('аналитик', 800)
  enabled.value = false
  await nextTick()
  expect(preview.loading).toBe(false)
  // The answer belongs to a request cancelled by switching off, so the count stays empty.
  await answers[0]!({ ok: true, count: 7 })
  await vi.advanceTimersByTimeAsync(5000)
  expect(preview.count).toBeNull()
  enabled.value = true
  await nextTick()
  await vi.advanceTimersByTimeAsync(800)
  expect(fetcher).toHaveBeenCalledTimes(2)
  preview.dispose()
  await answers[1]!({ ok: true, count: 7 })
  // After `dispose` neither a refresh nor typing may start a request.
  preview.refresh()
  await type('другой', 5000)
  expect(fetcher).toHaveBeenCalledTimes(2)
  expect(preview.count).toBeNull()
})
