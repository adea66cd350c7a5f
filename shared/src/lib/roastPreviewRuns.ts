import type { RoastRun } from '@shared/components/roast/roastRun'
import { onServerStateEvent } from './serverStateBus'

/** A request that a review waits for. */
interface PreviewJob {
  /** Gets the answer. */
  readonly run: RoastRun
  readonly settled: Promise<unknown>
}

/** By run id. The window keeps them, so they outlive the page. */
const inFlight = new Map<string, PreviewJob>()

/** Returns what a review is waiting for, also when the page that asked for it is gone. */
export const inflightPreview = (runId: string): PreviewJob | undefined => inFlight.get(runId)

/** Remembers a request until it has settled, or another one has taken its place. */
export function trackPreview(runId: string, job: PreviewJob): void {
  inFlight.set(runId, job)
  void job.settled.finally(() => {
    if (inFlight.get(runId) === job) inFlight.delete(runId)
  })
}

onServerStateEvent((event) => {
  // Nobody may see these answers any more, not even who returns to the same account.
  if (event === 'session-reset' || event === 'hh-session-switched') inFlight.clear()
})
