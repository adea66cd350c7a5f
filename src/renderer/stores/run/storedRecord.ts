import { reactive, readonly, ref, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { plainCopy } from '@shared/utils/plainCopy'
import { getSidecar } from './connection'
import { beginInEpoch } from './storeEpoch'

type LoadState = 'idle' | 'loading' | 'ready' | 'error'

type Connect = () => SidecarClient | null | Promise<SidecarClient | null>

interface StoredRecordOptions<T> {
  defaults: T
  read: (client: SidecarClient) => Promise<unknown>
  /** Returns whether an answer is valid. */
  accepts: (answer: unknown) => boolean
  write: (client: SidecarClient, record: T) => Promise<void>
}

/** A pause in typing. */
const SAVE_DELAY_MS = 300

/**
 * A record that the sidecar stores and pages edit in place. It is read once per user, and saved shortly after each edit.
 * Nothing is saved before it has been read: the defaults would replace what the user has stored.
 */
export function createStoredRecord<T extends object>({
  defaults,
  read,
  accepts,
  write,
}: StoredRecordOptions<T>) {
  const record = reactive({ ...defaults }) as T
  const state = ref<LoadState>('idle')
  let pending: Promise<boolean> | null = null

  /** Fields with edits that the sidecar hasn't stored. They win over what is read. */
  const edited = new Set<string>()
  let before: T = { ...defaults }
  let timer: ReturnType<typeof setTimeout> | undefined
  let isEditing = true
  watch(
    () => ({ ...record }),
    (now) => {
      const changed = changedFields(now, before)
      before = now
      if (!isEditing || changed.length === 0) return
      for (const key of changed) edited.add(key)
      saveSoon()
    },
    { flush: 'sync' },
  )

  function asNoEdit(change: () => void): void {
    isEditing = false
    change()
    isEditing = true
  }

  function saveSoon(): void {
    clearTimeout(timer)
    if (edited.size > 0 && state.value === 'ready') timer = setTimeout(() => void saveEdits(), SAVE_DELAY_MS)
  }

  /** Saves edits now. After a failure they are saved with the next edit, connection or start. */
  async function saveEdits(): Promise<void> {
    clearTimeout(timer)
    const client = getSidecar()
    if (!client || edited.size === 0 || state.value !== 'ready') return
    await save(client, plainCopy(record)).catch(() => {})
  }

  /** Saves a copy of the record. */
  async function save(client: SidecarClient, copy: T): Promise<void> {
    const isCurrent = beginInEpoch()
    await write(client, copy)
    if (!isCurrent()) return
    edited.clear()
    // Edits from after the copy was made.
    for (const key of changedFields(record, copy)) edited.add(key)
    saveSoon()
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
    asNoEdit(() => Object.assign(record, defaults, answer, Object.fromEntries(kept)))
    return true
  }

  async function start(connect: Connect): Promise<boolean> {
    const isCurrent = beginInEpoch()
    state.value = 'loading'
    const ready = await readOnce(connect, isCurrent).catch(() => false)
    if (!isCurrent()) return false
    state.value = ready ? 'ready' : 'error'
    pending = null
    saveSoon()
    return ready
  }

  /** Has the record read again, for a user who has signed in again. Edits that aren't stored yet stay. */
  function readAgain(): void {
    clearTimeout(timer)
    pending = null
    state.value = 'idle'
  }

  return {
    record,
    state: readonly(state),
    load,
    save,
    saveEdits,
    readAgain,
    hasEdits: () => edited.size > 0,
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
      readAgain()
      asNoEdit(() => {
        for (const key of Object.keys(record)) delete record[key as keyof T]
        Object.assign(record, defaults)
      })
      edited.clear()
    },
  }
}

/** A field may also hold a list. */
const changedFields = <T extends object>(now: T, before: T): string[] =>
  (Object.keys(now) as (keyof T & string)[]).filter(
    (key) => JSON.stringify(now[key]) !== JSON.stringify(before[key]),
  )
