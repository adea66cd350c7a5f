/*
 * Connects the endpoints to the router and turns a call into an answer or a thrown refusal.
 * `answer` looks up the handler by method and path, and `#run` then takes the call through its
 * checks, brings the user's state up to date and starts the work. Queries and bodies are checked
 * only within `endpoint.answer`, so a 401 or a 400 for the headers comes before a 422.
 */
import { type Call, Refusal, Router } from '../../shared/http'
import { countSent } from '../applications/countSent'
import { bearerToken } from '../auth/signInEndpoints'
import type { Person } from '../people'
import { runDueRadars } from '../radars/runDueRadars'
import type { Service } from '../Service'
import { type Endpoint, refuse } from './endpoint'
import { Operations } from './operations'

const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']

/** Finds the endpoint of a request, and checks the sign-in and the client's headers before it runs. */
export class Api {
  readonly #service: Service
  readonly #router = new Router()
  readonly #operations = new Operations()

  constructor(service: Service, endpoints: Endpoint[]) {
    this.#service = service
    for (const endpoint of endpoints) {
      this.#router.on(endpoint.method, endpoint.path, (call) => this.#run(endpoint, call))
    }
  }

  answer(call: Call): unknown {
    const found = this.#router.find(call.method, call.path)
    if (found) return found.handler({ ...call, params: found.params })
    // A path known under other methods gives a 405 that names them in `Allow`; a 404 remains for
    // paths that none of `METHODS` finds.
    const others = METHODS.filter((method) => this.#router.find(method, call.path))
    if (others.length) throw refuse(405, 'method_not_allowed', undefined, { Allow: others.join(', ') })
    throw refuse(404, 'not_served_yet', `Местный сервис пока не отвечает на ${call.method} ${call.path}.`)
  }

  #run(endpoint: Endpoint, call: Call): unknown {
    const person = endpoint.signedIn ? this.#authenticate(call) : null
    checkClient(endpoint, call)
    if (person) {
      // These updates come before the work, so the handler sees their results. They happen on
      // reads too, and even when the body is refused afterwards.
      person.run?.goOn()
      countSent(person, this.#service.clock.now())
      runDueRadars(person, this.#service)
    }
    // The work is wrapped in a function because `Operations` may answer a repeated key without
    // running it.
    const work = () => endpoint.answer(call, person)
    return endpoint.operation && person
      ? this.#operations.run(call, person, work, endpoint.operation === 'streamed')
      : work()
  }

  #authenticate({ headers }: Call): Person {
    const token = bearerToken(headers.authorization)
    const verdict = token ? this.#service.tokens.check(token) : { refused: 'token_missing' }
    // A token can pass the check although its person isn't found; that ends as `token_invalid`.
    const person = 'personId' in verdict ? this.#service.people.byId(verdict.personId) : null
    if (person) return person
    const error = 'refused' in verdict ? verdict.refused : 'token_invalid'
    throw refuse(401, error, 'Сессия истекла. Войди ещё раз.', { 'WWW-Authenticate': 'Bearer' })
  }
}

function checkClient({ anyClient, file }: Endpoint, { headers, body }: Call): void {
  const platform = headers['x-client-platform']
  // `anyClient` excuses only a missing header. One that is present must say "desktop" everywhere.
  if (platform === undefined ? !anyClient : platform !== 'desktop')
    throw refuse(400, 'client_platform_unknown')
  const version = headers['x-client-version']
  if (version !== undefined && !/^\d+(\.\d+)+/.test(String(version)))
    throw refuse(400, 'client_version_invalid')
  const expected = file ? 'multipart/form-data' : 'application/json'
  // Only the beginning is compared, as a charset or a form's boundary may follow. A body without a
  // content type is refused as well.
  if (body !== undefined && !headers['content-type']?.startsWith(expected))
    throw new Refusal(415, { detail: 'unsupported_media_type' })
}
