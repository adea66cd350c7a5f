import type { ServiceScenario } from '../service/scenario'
import type { DraftContent } from '../sidecar/linkedin/drafts'
import type { Need } from '../sidecar/runs/Run'
import type { Board, HhAccount, NetworkingParams, UserState } from '../sidecar/state/UserState'

interface SeedTask {
  board: Board
  startedMinutesAgo: number
  /** How long it took. Without it the run is still active or queued. */
  tookMinutes?: number
  /** How many steps it has done. Without it a finished run has done all of them. */
  steps?: number
  /** The stop reason, if it stopped early. */
  stoppedBy?: string
  /** What it needs the user for. */
  needs?: Need
}

export interface SeedApplications extends SeedTask {
  query: string
  target: number
  /** A LinkedIn check without sending. */
  check?: true
  /** A LinkedIn run without a resume file. It stops at the first form that needs one. */
  noResume?: true
}

interface SeedNetworking extends SeedTask {
  networking: NetworkingParams
}

export interface SeedDraft extends Partial<DraftContent> {
  editedDaysAgo: number
  archived?: true
}

/** A run that exists from the start. */
export type SeedRun = SeedApplications | SeedNetworking

/** The sidecar's part of a scenario: the data of the first user who signs in on this computer. */
export interface SidecarScenario {
  /** How fast runs go: 1 is pleasant to watch, 0 stands still, which makes screenshots repeatable. */
  speed?: number
  maxParallel?: number
  chromium?: 'installed' | 'missing'
  sessions?: Board[]
  hhAccounts?: Partial<HhAccount>[]
  /** The oldest first. */
  runs?: SeedRun[]
  /** Texts for LinkedIn, the last edited first. */
  drafts?: SeedDraft[]
  /** Other saved data of the user. */
  saved?: Partial<
    Pick<
      UserState,
      'contacts' | 'filters' | 'serverBlacklist' | 'schedule' | 'linkedinLetter' | 'runSettings'
    >
  >
}

/** The data with which the local service and the local sidecar start. */
export interface Scenario {
  service: ServiceScenario
  sidecar: SidecarScenario
}
