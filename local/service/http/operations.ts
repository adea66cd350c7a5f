import { createHash } from 'node:crypto'
import { type Call, HANDLED } from '../../shared/http'
import type { Person } from '../people'
import { refuse } from './endpoint'
import { CUT_OFF } from './eventAnswer'

interface Operation {
  payload: string
  settled: boolean
  outcome: Promise<unknown>
}

const KEPT_OPERATIONS = 500

/**
 * Runs each costly operation once per user, address and `Idempotency-Key`. A repeated request waits for the first
 * one's result. The same key with another body is refused. A failed operation can be repeated.
 */
export class Operations {
  readonly #known = new Map<string, Operation>()

  async run(call: Call, person: Person, work: () => unknown, streamed: boolean): Promise<unknown> {
    const key = call.headers['idempotency-key']
    if (typeof key !== 'string' || !/^[\w-]{8,100}$/.test(key)) throw refuse(400, 'idempotency_key_required')
    const id = [person.id, call.method, call.path, key].join(' ')
    const payload = createHash('sha256')
      .update(JSON.stringify(call.body) ?? '')
      .digest('hex')
    const known = this.#known.get(id)
    if (known && known.payload !== payload) throw refuse(409, 'operation_conflict')
    // A stream can't be sent twice.
    if (known && streamed) {
      return { ok: false, error: known.settled ? 'operation_already_consumed' : 'operation_in_progress' }
    }
    if (known) return known.outcome

    const operation: Operation = { payload, settled: false, outcome: Promise.resolve().then(work) }
    this.#known.set(id, operation)
    const [oldest] = this.#known.keys()
    if (this.#known.size > KEPT_OPERATIONS && oldest) this.#known.delete(oldest)
    try {
      const answer = await operation.outcome
      operation.settled = true
      if (answer === CUT_OFF || (answer as { ok?: boolean } | undefined)?.ok === false) this.#known.delete(id)
      return answer === CUT_OFF ? HANDLED : answer
    } catch (error) {
      this.#known.delete(id)
      throw error
    }
  }
}
