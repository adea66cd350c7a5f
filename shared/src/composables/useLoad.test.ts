/*
 * Checks `useLoad`, and `usePagedList` built on it, with requests that the test answers by hand.
 * `setUp` runs the composable in an effect scope that takes the place of a component, and `asked`
 * keeps the open promises in the order of the calls, so a test can let answers overtake each
 * other. `shown` reads data, loading and error together, since the rules under test tie these
 * three to each other.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { reconnect } from '../../../test/ui/reconnect'
import { type LoadOptions, useLoad } from './useLoad'
import { usePagedList } from './usePagedList'

interface Question<T> {
  resolve: (value: T) => void
  reject: (reason: Error) => void
}

/** Requests that the test answers by hand, in any order. */
function questions<T>() {
  const asked: Question<T>[] = []
  const ask = () => new Promise<T>((resolve, reject) => asked.push({ resolve, reject }))
  return { asked, ask }
}

const errorText = (failure: unknown) => (failure as Error).message

function setUp(options?: LoadOptions<string[]>) {
  const { asked, ask } = questions<string[]>()
  const scope = effectScope()
  // `onScopeDispose` and the listeners attach to this scope, so `scope.stop()` has the effect of
  // unmounting.
  const list = scope.run(() => useLoad(ask, errorText, options)) as ReturnType<typeof useLoad<string[]>>
  const shown = () => [list.data, list.loading, list.error]
  return { list, asked, shown, scope }
}

it('shows the latest answer only, and none after its component is gone', async () => {
  const { list, asked, shown, scope } = setUp()
  expect(shown()).toEqual([null, true, ''])
  const first = list.load()
  const second = list.load()
  asked[1]?.resolve(['new'])
  expect(await second).toBe(true)
  // The older request is answered last: `isCurrent` is false for it by now, so `load` gives false
  // and 'old' is dropped.
  asked[0]?.resolve(['old'])
  expect(await first).toBe(false)
  expect(shown()).toEqual([['new'], false, ''])
  const third = list.load()
  scope.stop()
  asked[2]?.resolve(['late'])
  expect(await third).toBe(false)
  expect(list.data).toEqual(['new'])
})

it('tells of a failed load, and of a failed refresh only when nothing is shown', async () => {
  const { list, asked, shown } = setUp()
  // The argument calls `refresh` before this body runs, and `refresh` calls `ask` synchronously,
  // so `asked.at(-1)` is the request just started.
  const fail = async (started: Promise<boolean>) => {
    asked.at(-1)?.reject(new Error('no connection'))
    expect(await started).toBe(false)
  }
  await fail(list.refresh())
  expect(shown()).toEqual([null, false, 'no connection'])
  const retry = list.load()
  expect(shown()).toEqual([null, true, ''])
  asked.at(-1)?.resolve(['a'])
  await retry
  // With ['a'] shown and `loading` false, the failure stays silent; the next case passes
  // `tellFailure` to hear of it.
  await fail(list.refresh())
  expect(shown()).toEqual([['a'], false, ''])
  await fail(list.refresh({ tellFailure: true }))
  expect(shown()).toEqual([['a'], false, 'no connection'])
  const refresh = list.refresh()
  asked.at(-1)?.resolve(['b'])
  await refresh
  expect(shown()).toEqual([['b'], false, ''])
})

it('loads again when the connection is back and nothing is shown', async () => {
  const { list, asked, shown, scope } = setUp()
  void list.load()
  asked[0]?.reject(new Error('broken'))
  await vi.waitFor(() => expect(shown()).toEqual([null, false, 'broken']))
  await reconnect()
  asked[1]?.resolve(['new'])
  await vi.waitFor(() => expect(shown()).toEqual([['new'], false, '']))
  // The success has cleared the failure, so this reconnect asks nothing and the count stays at 2.
  await reconnect()
  expect(asked).toHaveLength(2)
  scope.stop()
})

it('asks again when the data was changed here meanwhile', async () => {
  const { list, asked } = setUp()
  const first = list.load()
  asked[0]?.resolve(['a', 'b'])
  await first
  const refresh = list.refresh()
  // Raises the change counter while request 1 is open. Its answer still contains 'a' and would
  // bring the removed name back, so `refresh` drops it and asks a third time.
  list.update((names) => names.filter((name) => name !== 'a'))
  asked[1]?.resolve(['a', 'b'])
  await Promise.resolve()
  expect(list.data).toEqual(['b'])
  await expect.poll(() => asked.length).toBe(3)
  asked[2]?.resolve(['b', 'c'])
  await refresh
  expect(list.data).toEqual(['b', 'c'])
})

// The last column counts requests: `session-reset` only clears, even with `perHhAccount`, while a
// switched account clears and loads again, which makes 2. That second request stays unanswered
// here, hence `loading` is true.
it.each([
  ['session-reset', {}, 1],
  ['session-reset', { perHhAccount: true }, 1],
  ['hh-session-switched', { perHhAccount: true }, 2],
] as const)('forgets the data after %s with %j', async (event, options, requests) => {
  const { list, asked, shown } = setUp(options)
  const load = list.load()
  notifyServerStateEvent(event)
  asked[0]?.resolve(['of somebody else'])
  await load
  expect(shown()).toEqual([null, true, ''])
  expect(asked).toHaveLength(requests)
})

// Null items count as an empty list, but an answer without the member is a failure.
it.each([
  [{ items: null }, ''],
  [{}, 'The answer has no items.'],
])('a list that is %j', async (answer, error) => {
  const list = usePagedList(() => Promise.resolve(answer), errorText)
  await list.load()
  expect([list.items, list.error]).toEqual([[], error])
})

it('adds pages behind what is shown, and tries a failed one again', async () => {
  const offsets: number[] = []
  const { asked, ask } = questions<{ items: number[]; has_more: boolean }>()
  const list = usePagedList((offset) => {
    offsets.push(offset)
    return ask()
  }, errorText)
  const first = list.load()
  // Returns at once because the first page is still loading; `offsets` at the end has no entry for
  // it.
  await list.loadMore()
  asked[0]?.resolve({ items: [1, 2], has_more: true })
  await first
  const failing = list.loadMore()
  expect([list.loading, list.loadingMore]).toEqual([false, true])
  asked[1]?.reject(new Error('no connection'))
  await failing
  expect([list.items, list.error, list.moreError]).toEqual([[1, 2], '', 'no connection'])
  const retry = list.loadMore()
  asked[2]?.resolve({ items: [3], has_more: true })
  await retry
  expect([list.items, list.moreError]).toEqual([[1, 2, 3], ''])
  // The connection breaks and comes back.
  const broken = list.loadMore()
  asked[3]?.reject(new Error('no connection'))
  await broken
  // `loadMore` had reset the page loader, so it holds a failure and no data, and the reconnect
  // repeats offset 3.
  await reconnect()
  asked[4]?.resolve({ items: [4], has_more: true })
  await expect.poll(() => [list.items, list.moreError]).toEqual([[1, 2, 3, 4], ''])
  const overtaken = list.loadMore()
  const reload = list.load()
  // Request 6 is the reload and request 5 the page it cancelled; page [5] comes later and must not
  // be added behind [0].
  asked[6]?.resolve({ items: [0], has_more: false })
  await reload
  asked[5]?.resolve({ items: [5], has_more: true })
  await overtaken
  expect([list.items, list.hasMore, list.loadingMore]).toEqual([[0], false, false])
  // First page, failed page and its retry at 2, broken page and its repeat at 3, overtaken page at
  // 4, reload at 0.
  expect(offsets).toEqual([0, 2, 2, 3, 3, 4, 0])
})
