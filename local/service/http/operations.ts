import { createHash } from 'node:crypto'
import type { Call } from '../../shared/http'
import type { Person } from '../people'
import { refuse } from './endpoint'

interface Operation {
  payload: string
  outcome: Promise<unknown>
}

const KEPT_OPERATIONS = 500

/**
 * Costly operations by user, address and `Idempotency-Key`. A repeat with the same payload gets the first call's
 * outcome, finished or not; the same key for other work is refused. What failed can be tried again.
 */
export class Operations {
  readonly #known = new Map<string, Operation>()

  run(call: Call, person: Person, work: () => unknown): Promise<unknown> {
    const key = call.headers['idempotency-key']
    if (typeof key !== 'string' || !/^[\w-]{8,100}$/.test(key)) {
      throw refuse(400, 'idempotency_key_required')
    }
    const id = [person.id, call.method, call.path, key].join(' ')
    const payload = createHash('sha256')
      .update(JSON.stringify(call.body) ?? '')
      .digest('hex')
    const known = this.#known.get(id)
    if (known && known.payload !== payload) throw refuse(409, 'operation_conflict')
    if (known) return known.outcome

    const outcome = Promise.resolve().then(work)
    this.#known.set(id, { payload, outcome })
    const [oldest] = this.#known.keys()
    if (this.#known.size > KEPT_OPERATIONS && oldest) this.#known.delete(oldest)
    outcome.then(
      (answer) => {
        if ((answer as { ok?: boolean } | undefined)?.ok === false) this.#known.delete(id)
      },
      () => this.#known.delete(id),
    )
    return outcome
  }
}
