/*
 * Runs `toggleLike` and then `removeLike` against a fake service that rejects each change, either
 * after carrying it out or without doing so. Only the list that GET returns tells the two cases
 * apart.
 */
import { afterEach, expect, it } from 'vitest'
import { useToastState } from '@shared/composables/useToast'
import { feedLikes } from '@shared/lib/feedLikes'
import { dismissToasts } from '../../../../test/ui/dismissToasts'
import { fakeService } from '../../../../test/ui/fakeService'
import { removeLike, toggleLike } from './vacancyLikes'

const VACANCY = { id: 5, title: 'Аналитик' } as Parameters<typeof toggleLike>[0]

afterEach(dismissToasts)

it.each([
  ['carries out', true],
  ['never gets', false],
])('shows what holds after a like that the server %s before the answer is lost', async (_, isDone) => {
  let items: object[] = []
  fakeService(({ method }) => {
    if (method === 'GET') return { items }
    if (isDone) items = method === 'POST' ? [{ parser_vacancy_id: 5, vacancy_title: 'Аналитик' }] : []
    return Promise.reject(new TypeError())
  })
  const errors = () => useToastState().toasts.value.length

  await toggleLike(VACANCY)
  // With `isDone`, the reloaded list holds vacancy 5, so no toast appears. Otherwise nothing has
  // changed, and one does.
  expect([feedLikes.isLiked(5), errors()]).toEqual(isDone ? [true, 0] : [false, 1])
  await removeLike({ parser_vacancy_id: 5 })
  expect(feedLikes.isLiked(5)).toBe(false)
  if (isDone) expect(errors()).toBe(0)
})
