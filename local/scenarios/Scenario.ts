import type { ServiceScenario } from '../service/scenario'
import type { Need } from '../sidecar/runs/Run'
import type { Board, HhAccount, NetworkingParams, UserState } from '../sidecar/state/UserState'

interface SeedTask {
  board: Board
  startedMinutesAgo: number
  /** How long it took; a run without this still goes on, or waits for its turn. */
  tookMinutes?: number
  /** How many steps it has done; all of them when absent. */
  steps?: number
  /** Why it stopped there. */
  stoppedBy?: string
  /** What it waits for. */
  needs?: Need
}

export interface SeedApplications extends SeedTask {
  query: string
  target: number
  /** A LinkedIn check without sending. */
  check?: true
  /** A LinkedIn run without a resume file: it stops where a form asks for one. */
  noResume?: true
}

export interface SeedNetworking extends SeedTask {
  networking: NetworkingParams
}

/** A run that the situation begins with. */
export type SeedRun = SeedApplications | SeedNetworking

/** The sidecar's half: what the first user who signs in finds on this computer. */
export interface SidecarScenario {
  /** How fast work goes: 1 is made for watching, 0 stands still, so that pictures repeat. */
  speed?: number
  maxParallel?: number
  chromium?: 'installed' | 'missing'
  sessions?: Board[]
  hhAccounts?: Partial<HhAccount>[]
  /** In the order of their start. */
  runs?: SeedRun[]
  /** Anything else that the user has saved. */
  saved?: Partial<
    Pick<UserState, 'filters' | 'serverBlacklist' | 'schedule' | 'linkedinLetter' | 'runSettings'>
  >
}

/** One situation, as both neighbours begin with it. */
export interface Scenario {
  service: ServiceScenario
  sidecar: SidecarScenario
}
