import { readFileSync, renameSync } from 'node:fs'
import { replaceFile } from '../../../src/main/replaceFile'
import type { UserState } from './UserState'

interface State {
  /** Whether the browser that drives the job boards is on this computer. */
  chromium: 'installed' | 'missing'
  /** By the user id of the service. */
  users: Record<string, UserState>
}

const SAVE_DELAY_MS = 50

/** Everything that outlives a restart, in one file. The sign-in token is never part of it. */
export class StateFile {
  readonly #path: string
  readonly data: State
  #timer: NodeJS.Timeout | undefined

  constructor(path: string, first: State) {
    this.#path = path
    this.data = readState(path) ?? first
  }

  /** Writes soon: many changes in a row make one write. */
  save(): void {
    this.#timer ??= setTimeout(() => this.flush(), SAVE_DELAY_MS)
  }

  flush(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    replaceFile(this.#path, JSON.stringify(this.data))
  }
}

function readState(path: string): State | null {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  try {
    return JSON.parse(text) as State
  } catch {
    const aside = `${path}.unreadable`
    renameSync(path, aside)
    console.error(`the state file was unreadable and now lies at ${aside}`)
    return null
  }
}
