import { readFileSync, renameSync } from 'node:fs'
import { replaceFile } from '../../../src/main/replaceFile'
import type { UserState } from './UserState'

interface State {
  /** Whether the browser that works on the job boards is installed. */
  chromium: 'installed' | 'missing'
  /** By the user id of the service. */
  users: Record<string, UserState>
}

const SAVE_DELAY_MS = 50
const RETRY_MS = 5000

/** The stored state, in one JSON file. It never contains the sign-in token. */
export class StateFile {
  readonly #path: string
  readonly data: State
  #timer: NodeJS.Timeout | undefined

  constructor(path: string, first: State) {
    this.#path = path
    this.data = readState(path) ?? first
  }

  /** Writes after a short delay, so that a series of changes makes one write. */
  save(): void {
    this.#timer ??= setTimeout(() => this.flush(), SAVE_DELAY_MS)
  }

  /** Writes now. When that fails, for example on a full disk, it tries again until it succeeds. */
  flush(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    try {
      replaceFile(this.#path, JSON.stringify(this.data))
    } catch (error) {
      console.error(`the state could not be saved: ${String(error)}`)
      this.#timer = setTimeout(() => this.flush(), RETRY_MS)
    }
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
