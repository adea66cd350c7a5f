import { reactive, readonly, ref, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { beginInEpoch } from './storeEpoch'

export type LoadState = 'idle' | 'loading' | 'ready' | 'error'

type Connect = () => SidecarClient | null | Promise<SidecarClient | null>

interface StoredRecordOptions<T> {
  defaults: T
  read: (client: SidecarClient) => Promise<unknown>
  /** Whether an answer counts as read. */
  accepts: (answer: unknown) => boolean
}

/**
 * A record that the sidecar stores and pages edit in place. It is read once, until the reset. As long as it has not
 * been read it must not be written back: that would replace what the user has stored with defaults.
 */
export function createStoredRecord<T extends object>({ defaults, read, accepts }: StoredRecordOptions<T>) {
  const record = reactive({ ...defaults }) as T
  const state = ref<LoadState>('idle')
  let pending: Promise<boolean> | null = null

  /** What the user has changed since the defaults were laid; it wins over an answer that comes later. */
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

  function lay(values: Partial<T>): void {
    Object.assign(record, values)
    edited.clear()
  }

  /** Reads the record unless it was read before. Callers at the same time share one request. */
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
    lay({ ...defaults, ...(answer as Partial<T> | null), ...(Object.fromEntries(kept) as Partial<T>) })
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
    /** Forgets a load under way; tells whether there was one. */
    cut(): boolean {
      const loading = state.value === 'loading'
      pending = null
      if (loading) state.value = 'idle'
      return loading
    },
    fail(): void {
      if (state.value === 'idle') state.value = 'error'
    },
    /** Back to the defaults; nothing of the former user stays, members that the defaults lack included. */
    reset(): void {
      pending = null
      state.value = 'idle'
      for (const key of Object.keys(record)) delete record[key as keyof T]
      lay(defaults)
    },
  }
}
