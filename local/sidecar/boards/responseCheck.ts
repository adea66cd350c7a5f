import { createHash } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { isRecord } from '../../../shared/src/utils/isRecord'
import type { Router } from '../../shared/http'
import { callService } from '../account/serviceApi'
import { refuse } from '../body'
import type { Sidecar } from '../Sidecar'

const LOOK_MS = 1500
const TIMEOUT_MS = 10_000
/** One application in so many has an answer that was not there at the check before. */
const ANSWERED_EVERY = 24

interface Open {
  id: number
  platform: string
  url: string
}

/** Looks on the job boards for employers' answers, and hands them to the service. */
export function responseCheck(routes: Router, sidecar: Sidecar, onFree: () => void): void {
  /** So that the first check finds an invitation among the sample's applications. */
  let checks = 2

  /** What the board shows for an application at this check. */
  function outcomeOf({ url }: Open): string | null {
    const [when = 0, what = 0] = createHash('sha256').update(url).digest()
    if (when % ANSWERED_EVERY !== checks % ANSWERED_EVERY) return null
    return what % 8 === 0 ? 'invited' : what % 3 === 0 ? 'declined' : 'viewed'
  }

  async function check() {
    const { apiOrigin, session, user } = sidecar
    const options = { token: session.token(), timeoutMs: TIMEOUT_MS }
    const answer = await callService(apiOrigin, '/agent/open-applications', options)
    if (!answer || answer.status !== 200 || !isRecord(answer.body)) return { ok: false, error: 'network' }
    const open = (answer.body.items as Open[]).filter(({ platform }) =>
      (user.sessions as string[]).includes(platform),
    )
    await wait(LOOK_MS / Math.max(1, sidecar.pace.speed))
    const outcomes = open.flatMap((application) => {
      const outcome = outcomeOf(application)
      return outcome ? [{ id: application.id, outcome }] : []
    })
    checks++
    const report = { ...options, method: 'POST' as const, body: { outcomes } }
    const said = await callService(apiOrigin, '/agent/outcomes', report)
    if (!said || said.status !== 200 || !isRecord(said.body)) return { ok: false, error: 'network' }
    return { ok: true, collected: open.length, applied: said.body.applied }
  }

  routes.on('POST', '/funnel/refresh', async () => {
    if (sidecar.isBrowserBusy) throw refuse(409, 'run_active')
    if (!sidecar.user.sessions.length) return { ok: false, error: 'no_hh_session' }
    sidecar.browserUse = 'tool'
    try {
      return await check()
    } finally {
      sidecar.browserUse = null
      onFree()
    }
  })
}
