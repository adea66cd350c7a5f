import { computed, getCurrentScope, onScopeDispose, reactive, ref, type ShallowRef, shallowRef } from 'vue'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { useLatest } from './useLatest'
import { useReconnect } from './useReconnect'

export interface LoadOptions<T = never> {
  /** Called with each answer just before it shows, for example to fill a form that the user then edits. */
  onAnswer?: (answer: T) => void
  /** The data belongs to the active HH account: when another one becomes active, it is loaded again. */
  perHhAccount?: boolean
  /** For what loads only when the user asks, such as a panel that opens: `loading` is false until then. */
  onDemand?: boolean
}

interface Load<T> {
  /** The latest answer; null before the first one. */
  readonly data: T | null
  /** True until the first load ends, and during every later `load`. */
  readonly loading: boolean
  readonly error: string
  /**
   * The first load, a retry, or a reload that the user asked for. Like `refresh`, it returns true when the answer is
   * shown; false after a failure, or when a newer request took over.
   */
  load: () => Promise<boolean>
  /**
   * Loads in the background: what is shown stays until the answer, and after a failure. `tellFailure` sets `error`
   * then; without it only a page that has nothing to show hears of the failure.
   */
  refresh: (options?: { tellFailure?: boolean }) => Promise<boolean>
  /** Changes the data here, after the server has accepted the same change. */
  update: (change: (shown: T) => T) => void
  /** Back to the state before the first load. Requests under way are ignored. */
  reset: () => void
}

/**
 * Loads what a page shows. Only the latest request counts, and nothing changes after the component is gone. If there is
 * nothing to show because of a failure, or only what was there before, it loads again when the connection is back.
 *
 *   const radars = useLoad(
 *     () => api.getRadars(),
 *     (failure) => failureText(failure, t('Ошибка загрузки')),
 *   )
 *   onMounted(radars.load)
 *
 * In the template:
 *   - `radars.loading && !radars.data`: a skeleton;
 *   - `radars.error && !radars.data`: an `EmptyState` whose button calls `radars.load`;
 *   - `radars.error` beside data: a `NoticeBar`, since a reload has failed and the former answer is still shown.
 */
export function useLoad<T>(
  read: () => Promise<T>,
  errorText: (failure: unknown) => string,
  { onAnswer, perHhAccount = false, onDemand = false }: LoadOptions<T> = {},
): Load<T> {
  const latest = useLatest()
  const data: ShallowRef<T | null> = shallowRef(null)
  const loading = ref(!onDemand)
  const failure = shallowRef<{ reason: unknown } | null>(null)
  let changes = 0

  async function refresh({ tellFailure = false } = {}): Promise<boolean> {
    const isCurrent = latest.begin()
    try {
      let answer: T
      let seen: number
      do {
        seen = changes
        answer = await read()
        // An answer from before a change would undo it.
      } while (isCurrent() && seen !== changes)
      if (!isCurrent()) return false
      onAnswer?.(answer)
      data.value = answer
      failure.value = null
      return true
    } catch (reason) {
      const tell = tellFailure || loading.value || data.value === null
      if (isCurrent() && tell) failure.value = { reason }
      return false
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  function load(): Promise<boolean> {
    loading.value = true
    failure.value = null
    return refresh()
  }

  function update(change: (shown: T) => T): void {
    changes++
    if (data.value !== null) data.value = change(data.value)
  }

  function reset(): void {
    latest.cancel()
    data.value = null
    failure.value = null
    loading.value = !onDemand
  }

  useReconnect(async () => {
    // A form that is on the page may have been edited.
    if (failure.value && (data.value === null || !onAnswer)) await refresh()
  })
  const stopListening = onServerStateEvent((event) => {
    if (event === 'session-reset') reset()
    if (event === 'hh-session-switched' && perHhAccount) {
      reset()
      if (!onDemand) void load()
    }
  })
  if (getCurrentScope()) onScopeDispose(stopListening)

  return reactive({
    data,
    loading,
    error: computed(() => (failure.value ? errorText(failure.value.reason) : '')),
    load,
    refresh,
    update,
    reset,
  })
}
