import { computed, reactive } from 'vue'
import { itemsOf } from '@shared/api/endpoints/call'
import { type LoadOptions, useLoad } from './useLoad'

/** The members that a page of a list needs. Answers may contain more. */
interface ListPage {
  items?: readonly unknown[] | null
  has_more?: boolean
}

type ItemOf<Answer extends ListPage> = NonNullable<Answer['items']>[number]

/**
 * A list that grows by a button. `read` gets the number of items shown and the latest answer with all of them, or 0
 * and null for the first page.
 *
 *   const history = usePagedList(
 *     (offset) => api.getRoastHistory(offset),
 *     (failure) => failureText(failure, t('Не удалось загрузить разборы.')),
 *   )
 *   onMounted(history.load)
 */
export function usePagedList<Answer extends ListPage>(
  read: (offset: number, shown: Answer | null) => Promise<Answer>,
  errorText: (failure: unknown) => string,
  {
    moreErrorText = errorText,
    ...options
  }: Omit<LoadOptions, 'onAnswer'> & { moreErrorText?: typeof errorText } = {},
) {
  async function readItems(offset: number, shown: Answer | null): Promise<Answer> {
    const answer = await read(offset, shown)
    itemsOf(answer)
    return answer
  }
  const list = useLoad(() => readItems(0, null), errorText, options)
  const next = useLoad(() => readItems(list.data?.items?.length ?? 0, list.data), moreErrorText, {
    ...options,
    onDemand: true,
    onAnswer: (page) =>
      list.update((shown) => ({ ...page, items: [...(shown.items ?? []), ...(page.items ?? [])] })),
  })

  /** Loads the first page, which then replaces all items. */
  function load(): Promise<boolean> {
    next.reset()
    return list.load()
  }

  /** The button under the list; after a failure it tries the same page again. */
  async function loadMore(): Promise<void> {
    if (list.loading || next.loading || !list.data?.has_more) return
    // With the former page it wouldn't load again by itself after a failure.
    next.reset()
    await next.load()
  }

  function update(change: (shown: Answer) => Answer): void {
    // The next page begins where the items end: if it is under way, it is asked for again.
    next.update((page) => page)
    list.update(change)
  }

  return reactive({
    items: computed<readonly ItemOf<Answer>[]>(() => list.data?.items ?? []),
    /** The latest answer, for its other members, such as a total; null before the first one. */
    answer: computed(() => list.data),
    hasMore: computed(() => list.data?.has_more === true),
    loading: computed(() => list.loading),
    error: computed(() => list.error),
    loadingMore: computed(() => next.loading),
    /** Show it beside the button: the items stay. */
    moreError: computed(() => next.error),
    load,
    loadMore,
    /** Changes the list here, after the server has accepted the same change. */
    update,
    reset: () => {
      next.reset()
      list.reset()
    },
  })
}
