import { computed, type ComputedRef, shallowReactive, shallowRef } from 'vue'
import { api, type FeedLike, type VacancyId } from '@shared/api'
import { onServerStateEvent } from './serverStateBus'
import { sharedCall } from './sharedCall'

/** The liked vacancies of the service's own search, shared by the whole window. */

const FEED_LIKES_STALE_MS = 30_000

interface LikeCandidate {
  parserVacancyId: VacancyId
  title: string
  employer: string
  salary: string
  sourceUrl: string
}

interface Change {
  id: VacancyId
  /** Null for a like that was taken back. */
  like: FeedLike | null
}

/** The list as the server holds it, as far as this window knows. */
const confirmed = shallowRef<readonly FeedLike[]>([])
/** Changes that the server hasn't answered yet. They show at once. */
const sent = shallowReactive(new Map<VacancyId, Change>())
/** Confirmed while the list was being requested: its answer may not have them yet. */
let sinceRequest: Change[] = []
let fetchedAt = 0
/** Raised by `reset`: answers to earlier requests are then ignored. */
let generation = 0

function withChange(list: readonly FeedLike[], { id, like }: Change): readonly FeedLike[] {
  const isListed = list.some((one) => one.parser_vacancy_id === id)
  if (like) return isListed ? list : [like, ...list]
  return isListed ? list.filter((one) => one.parser_vacancy_id !== id) : list
}

const items: ComputedRef<readonly FeedLike[]> = computed(() =>
  [...sent.values()].reduce(withChange, confirmed.value),
)
const likedIds = computed(() => new Set(items.value.map((like) => like.parser_vacancy_id)))

const request = sharedCall(async () => {
  const own = generation
  sinceRequest = []
  const list = await api.getFeedLikedVacancies()
  if (own === generation) {
    confirmed.value = sinceRequest.reduce<readonly FeedLike[]>(withChange, list)
    fetchedAt = Date.now()
  }
  return list
})

async function send(change: Change, call: () => Promise<unknown>): Promise<void> {
  const own = generation
  sent.set(change.id, change)
  try {
    await call()
    if (own !== generation) return
    sinceRequest.push(change)
    confirmed.value = withChange(confirmed.value, change)
  } catch (failure) {
    const kept = confirmed.value.find((one) => one.parser_vacancy_id === change.id)
    if (own === generation && !change.like && kept)
      confirmed.value = [kept, ...confirmed.value.filter((one) => one !== kept)]
    throw failure
  } finally {
    if (own === generation) sent.delete(change.id)
  }
}

export const feedLikes = {
  /** The newest first. */
  get items(): readonly FeedLike[] {
    return items.value
  },
  isLiked: (id: VacancyId): boolean => likedIds.value.has(id),
  /** Returns the list, and requests it only when it is older than half a minute. */
  ensure: (): Promise<readonly FeedLike[]> =>
    fetchedAt && Date.now() - fetchedAt < FEED_LIKES_STALE_MS ? Promise.resolve(items.value) : request.call(),
  refresh: (): Promise<readonly FeedLike[]> => request.call(),

  /** Shows the like at once, and takes it back when the server refuses. Then it throws, as `unlike` does. */
  like({
    parserVacancyId: id,
    title,
    employer,
    salary,
    sourceUrl: source_url,
  }: LikeCandidate): Promise<void> {
    const like: FeedLike = {
      id: 0,
      parser_vacancy_id: id,
      vacancy_title: title,
      employer,
      salary,
      source_url,
      added_at: new Date().toISOString(),
    }
    return send({ id, like }, () => api.likeFeedVacancy(id, { title, employer, salary, source_url }))
  },
  unlike: (id: VacancyId): Promise<void> => send({ id, like: null }, () => api.unlikeFeedVacancy(id)),

  /** Forgets everything, also requests under way. */
  reset(): void {
    generation++
    confirmed.value = []
    sent.clear()
    fetchedAt = 0
    request.forget()
  },
}

onServerStateEvent((event) => {
  if (event === 'session-reset' || event === 'hh-session-switched') feedLikes.reset()
})
