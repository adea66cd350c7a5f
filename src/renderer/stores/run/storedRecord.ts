import { reactive, readonly, ref, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { beginInEpoch } from './storeEpoch'

type LoadState = 'idle' | 'loading' | 'ready' | 'error'

type Connect = () => SidecarClient | null | Promise<SidecarClient | null>

interface StoredRecordOptions<T> {
  defaults: T
  read: (client: SidecarClient) => Promise<unknown>
  /** Returns whether an answer is valid. */
  accepts: (answer: unknown) => boolean
}

/**
 * A record that the sidecar stores and pages edit in place. It is read once per user. Don't save it before that:
 * the defaults would replace what the user has stored.
 */
export function createStoredRecord<T extends object>({ defaults, read, accepts }: StoredRecordOptions<T>) {
  const record = reactive({ ...defaults }) as T
  const state = ref<LoadState>('idle')
  let pending: Promise<boolean> | null = null

  /** Fields that the user has edited before the record was read. They win over the answer. */
  const edited = new Set<string>()
  let before: T = { ...defaults }
  watch(
    () => ({ ...record }),
    (now) => {
      for (const key of Object.keys(now) as (keyof T & string)[]) {
        if (now[key] !== before[key]) edited.add(key)
      }
      before = now
    },
    { flush: 'sync' },
  )

  function assign(values: Partial<T>): void {
    Object.assign(record, values)
    edited.clear()
  }

  /** Reads the record if it hasn't been read yet. Concurrent callers share one request. */
  function load(connect: Connect): Promise<boolean> {
    if (state.value === 'ready') return Promise.resolve(true)
    return (pending ??= start(connect))
  }

  async function readOnce(connect: Connect, isCurrent: () => boolean): Promise<boolean> {
    const client = await connect()
    if (!client || !isCurrent()) return false
    const answer = await read(client)
    if (!accepts(answer) || !isCurrent()) return false
    const kept = Object.entries(record).filter(([key]) => edited.has(key))
    assign({ ...defaults, ...(answer as Partial<T> | null), ...(Object.fromEntries(kept) as Partial<T>) })
    return true
  }

  async function start(connect: Connect): Promise<boolean> {
    const isCurrent = beginInEpoch()
    state.value = 'loading'
    const ready = await readOnce(connect, isCurrent).catch(() => false)
    if (!isCurrent()) return false
    state.value = ready ? 'ready' : 'error'
    pending = null
    return ready
  }

  return {
    record,
    state: readonly(state),
    load,
    /** Gives up a load in progress. Returns whether there was one. */
    cancelLoad(): boolean {
      const loading = state.value === 'loading'
      pending = null
      if (loading) state.value = 'idle'
      return loading
    },
    markFailed(): void {
      if (state.value === 'idle') state.value = 'error'
    },
    /** Restores the defaults and deletes all other fields. */
    reset(): void {
      pending = null
      state.value = 'idle'
      for (const key of Object.keys(record)) delete record[key as keyof T]
      assign(defaults)
    },
  }
}
