import type { Vacancy } from '../market/Vacancy'
import type { Sidecar } from '../Sidecar'
import { callService } from './serviceApi'

const TIMEOUT_MS = 5000
const RETRY_MS = 30_000
/** After these errors a report is repeated. Other refusals are final. */
const TRY_AGAIN = new Set([401, 408, 429])

/** Reports each sent application to the service, which counts them. Unsent reports are stored and sent later. */
export class ApplicationReports {
  readonly #sidecar: Sidecar
  #timer: NodeJS.Timeout | undefined
  #isSending = false

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
  }

  add({ board: platform, title, employer, url }: Vacancy): void {
    const sentAt = new Date().toISOString()
    this.#sidecar.user.unreported.push({ platform, title, employer, url, sent_at: sentAt })
    this.send()
  }

  /** Sends all stored reports in the background. */
  send(delayMs = 0): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#sendAll(), delayMs).unref()
  }

  async #sendAll(): Promise<void> {
    if (this.#isSending) return
    this.#isSending = true
    try {
      for (let user = this.#sidecar.userOrNull; user?.unreported.length; user = this.#sidecar.userOrNull) {
        const [body] = user.unreported
        const options = { token: this.#sidecar.session.token(), timeoutMs: TIMEOUT_MS }
        const answer = await callService(this.#sidecar.apiOrigin, '/agent/applications', {
          ...options,
          method: 'POST',
          body,
        })
        if (!answer || TRY_AGAIN.has(answer.status) || answer.status >= 500) return this.send(RETRY_MS)
        user.unreported.shift()
        this.#sidecar.save()
      }
    } finally {
      this.#isSending = false
    }
  }
}
