/*
 * Checks the recommendations composable against a fake service: the list, hiding, the choice of a
 * resume, repeats after a failure and a change of HH account. `open` starts the composable in its
 * own effect scope and waits for the first load; `leave` stops that scope, as when the user goes
 * to another page. A test steers the service through `answers`, which is read at each request, so
 * an entry changed later affects the requests that follow. A switch of resume is held outside the
 * composable and can outlast its scope, which two of the tests rely on.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { api, fetchJson, parserBase } from '@shared/api'
import { useToastState } from '@shared/composables/useToast'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { useRecommendations } from './useRecommendations'

type Answer = Response | object | Promise<Response | object>

const resume = (id: string) => `https://hh.ru/resume/${id}`
const vacancy = (id: number, score = 80) => ({ id, title: `Вакансия ${id}`, recommendation_score: score })

/** `answers` replace those of a service that recommends three vacancies for the resume "a". */
async function open(answers: Record<string, (call: RecordedCall) => Answer> = {}) {
  // The scores lie around the threshold of 50: 49.9 is weak, while 50 itself is not. So 1 and 3
  // show at first, and 2 is held back.
  const defaults: typeof answers = {
    '/health': () => ({ status: 'ok' }),
    '/my-resume/context': () => ({ hh_session_id: 7, selected_resume_url: resume('a') }),
    '/vacancies/for-me': () => ({
      items: [vacancy(1), vacancy(2, 49.9), vacancy(3, 50)],
      built_for_session_id: 7,
      built_for_url: resume('a'),
    }),
  }
  const calls = fakeService((call) => {
    // Removes a leading "/api" and the query. A path such as "/parser-api/vacancies" doesn't begin
    // with "/api", so its key keeps the prefix.
    const path = call.path.replace(/^\/api|\?.*$/g, '')
    // Deleting an entry of `answers` brings the default back, or { ok: true } for a path that has
    // none.
    return (answers[path] ?? defaults[path] ?? (() => ({ ok: true })))(call)
  })
  const scope = effectScope()
  const recommendations = scope.run(useRecommendations)
  if (!recommendations) throw new Error('no scope')
  await recommendations.start()
  const shown = () => recommendations.visible.map(({ id }) => id)
  return { recommendations, calls, answers, shown, leave: () => scope.stop() }
}

it('holds weak ones back until the user asks for them', async () => {
  const { recommendations, shown } = await open()
  expect(shown()).toEqual([1, 3])
  recommendations.revealWeak()
  expect(shown()).toEqual([1, 2, 3])
})

it('a hidden vacancy is back in its place when the server refuses', async () => {
  const { recommendations, shown, answers } = await open({ '/vacancies/feedback': () => json({}, 500) })
  const hiding = recommendations.hide(1)
  // The vacancy goes before the server has answered. Only 3 is left, because 2 is weak.
  expect(shown()).toEqual([3])
  await hiding
  expect(shown()).toEqual([1, 3])
  expect(useToastState().toasts.value.at(-1)?.message).toContain('Не удалось скрыть')

  answers['/vacancies/feedback'] = () => ({ ok: true })
  // The reload brings 3 again while it is being hidden. Hidden ids are kept apart from the answer,
  // so a new list doesn't bring it back.
  const reload = recommendations.load()
  await recommendations.hide(3)
  await reload
  expect(shown()).toEqual([1])

  let isLost = true
  // Loses the first answer and accepts the second request: a lost answer makes `hide` send the
  // same dismissal once more.
  answers['/vacancies/feedback'] = () => {
    if (!isLost) return { ok: true }
    isLost = false
    return Promise.reject(new TypeError())
  }
  await recommendations.hide(1)
  expect(shown()).toEqual([])
})

it.each([
  ['a refusal', () => json({ detail: 'Резюме скрыто.' }, 400), 'a', 'Резюме скрыто.'],
  ['a refusal of the resume in use', () => json({}, 502), 'a', 'Ошибка сервера (502)', 'a'],
  ['an answer that is lost before the change', () => Promise.reject(new TypeError()), 'a', 'Нет связи'],
  ['an answer that is lost after the change', () => Promise.reject(new TypeError()), 'b', ''],
])(
  'after %s the choice of a resume is what the server holds',
  async (_, refresh, held, error, chosen = 'b') => {
    const { recommendations, answers, shown } = await open({ '/my-resume/hh-refresh': refresh })
    // Set after the opening, which has read the resume "a". From here on this is what the server
    // claims to hold when it is asked after a lost answer.
    answers['/my-resume/context'] = () => ({ hh_session_id: 7, selected_resume_url: resume(held) })
    // With "b" chosen and the answer lost, the context decides: "b" there means success, "a" means
    // failure. When "a" is chosen again, the context would name "a" either way and prove nothing,
    // so the failure stands.
    await recommendations.chooseResume(resume(chosen))
    expect(recommendations.resumeUrl).toBe(resume(held))
    expect(recommendations.error).toContain(error)
    expect([recommendations.switching, recommendations.loading, shown()]).toEqual([false, false, [1, 3]])
  },
)

it('whoever comes back during a switch sees the resume that they chose, and then its list', async () => {
  let answer: (body: object) => void = () => {}
  const { recommendations, leave } = await open({
    '/my-resume/hh-refresh': () => new Promise((resolve) => (answer = resolve)),
  })
  void recommendations.chooseResume(resume('b'))
  leave()
  // Not awaited yet: the start of the second visit waits for the switch, which ends only when
  // `answer` is called below.
  const again = open({
    '/my-resume/context': () => ({ hh_session_id: 7, selected_resume_url: resume('b') }),
    '/vacancies/for-me': () => ({ items: [vacancy(4)], built_for_session_id: 7, built_for_url: resume('b') }),
  })
  // Lets the second visit join the switch under way before that switch is answered.
  await flushPromises()
  answer({ ok: true })
  const { recommendations: later, shown } = await again
  expect([later.resumeUrl, later.switching, later.isForOther, shown()]).toEqual([
    resume('b'),
    false,
    false,
    [4],
  ])
})

it('whoever has left during a switch is told that it failed', async () => {
  let refuse: (answer: Response) => void = () => {}
  const { recommendations, leave } = await open({
    '/my-resume/hh-refresh': () => new Promise((resolve) => (refuse = resolve)),
  })
  void recommendations.chooseResume(resume('b'))
  // With its scope stopped, the page can't show the error any more, so the failure has to come as
  // a toast.
  leave()
  refuse(json({}, 400))
  await flushPromises()
  expect(useToastState().toasts.value.at(-1)?.message).toContain('Не удалось сменить резюме')
})

it('an answer without a list is a failure, and a null list is empty', async () => {
  // An object without items, status or a demand for a resume isn't taken for a list. A null in
  // `items` is, and is read as no vacancies.
  const { recommendations, answers } = await open({ '/vacancies/for-me': () => ({}) })
  expect(recommendations.error).toBe('Не удалось загрузить рекомендации')
  answers['/vacancies/for-me'] = () => ({ items: null })
  await recommendations.load()
  expect([recommendations.error, recommendations.items]).toEqual(['', []])
})

it.each<[string, () => Answer]>([
  ['a broken connection', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['the answer of a proxy', () => new Response('', { status: 502 })],
])('after %s the AI is asked once more, but not when other requests work again', async (_, fail) => {
  // Comes before the composable starts, so that timers set during its first load can be advanced
  // by the test too.
  vi.useFakeTimers()
  const { recommendations, calls, answers, leave } = await open({
    '/vacancies/for-me': fail,
    '/parser-api/vacancies': () => json({}, 503),
    '/settings': () => Promise.reject(new TypeError('Failed to fetch')),
  })
  const asked = () => calls.filter(({ path }) => path.includes('for-me')).length
  // Its connection works again. The user has not waited for it.
  await recommendations.load()
  await vi.advanceTimersByTimeAsync(3000)
  // One request from the opening, one from the user's `load` and one that the page made by itself.
  // The user's `load` allows one such repeat, and the repeat uses it up.
  expect(asked()).toBe(3)
  // Two unrelated requests fail here and would succeed once their entries are deleted. Their
  // recovery must not set the AI to work again, so the count stays at 3.
  await expect(fetchJson(`${parserBase()}/vacancies`)).rejects.toThrow()
  await expect(api.getSettings()).rejects.toThrow()
  delete answers['/parser-api/vacancies']
  delete answers['/settings']
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toBe(3)
  leave()
  // What has failed isn't asked for any more.
  notifyServerStateEvent('session-reset')
  vi.useRealTimers()
})

it('reads again which resume is in use when the server’s has changed', async () => {
  // A 409 means that the known context is outdated, so it is dropped and the next load has to read
  // it first.
  const { recommendations, calls, answers } = await open({ '/vacancies/for-me': () => json({}, 409) })
  expect(recommendations.isContextKnown).toBe(false)
  delete answers['/vacancies/for-me']
  answers['/my-resume/context'] = () => ({ hh_session_id: 8, selected_resume_url: resume('c') })
  // Empties the recorded array in place, so that the paths below come from the second load alone.
  calls.length = 0
  await recommendations.load()
  // Twice, because the list was built for yet another account.
  const paths = ['/api/my-resume/context', '/api/vacancies/for-me?limit=20', '/api/my-resume/context']
  expect(calls.map(({ path }) => path)).toEqual(paths)
  // The list is built for account 7 and resume "a", while the context now names account 8 and
  // resume "c".
  expect(recommendations.isForOther).toBe(true)
})

it('starts over with another HH account, whatever is under way', async () => {
  const { recommendations, answers, shown } = await open()
  // This request gets no answer, so the switch can't end by itself and `switching` has to be reset
  // by the change of account.
  answers['/my-resume/hh-refresh'] = () => HUNG
  void recommendations.chooseResume(resume('b'))
  answers['/my-resume/context'] = () => ({ hh_session_id: 9 })
  answers['/vacancies/for-me'] = () => ({ items: [vacancy(5)], built_for_session_id: 9 })
  // The new answers have to be in place by now, because the event starts a load at once.
  notifyServerStateEvent('hh-session-switched')
  // Checked before anything is awaited: the former account's vacancies are gone while the new list
  // is still on its way.
  expect(shown()).toEqual([])
  await flushPromises()
  // The new context names no resume, so neither "a" nor the half-chosen "b" may remain as the
  // chosen one.
  expect([shown(), recommendations.switching, recommendations.resumeUrl]).toEqual([[5], false, null])
})
