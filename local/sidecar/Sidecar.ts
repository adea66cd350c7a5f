import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { waitAtMost } from '../../shared/src/utils/waitAtMost'
import type { SidecarScenario } from '../scenarios/Scenario'
import { ApplicationReports } from './account/ApplicationReports'
import { ServiceSession } from './account/ServiceSession'
import { BoardWindows } from './boards/BoardWindows'
import { refuse } from './body'
import { EventStream } from './eventStream'
import type { LaunchArguments } from './launchArguments'
import { Pace } from './runs/Pace'
import { StateFile } from './state/StateFile'
import { type Board, isUnfinished, newUserState, type Task, type UserState } from './state/UserState'

/**
 * How long a run waits for the limits: not long if it can start with those of before, else until a report and the question
 * have had their time. The window gives up after 15 s.
 */
const LIMITS_MS = { known: 1000, unknown: 10_000 }

/** The sidecar's state and services, shared by all endpoints. */
export class Sidecar {
  readonly events = new EventStream()
  readonly pace: Pace
  readonly state: StateFile
  readonly session: ServiceSession
  readonly reports = new ApplicationReports(this)
  readonly windows: BoardWindows
  readonly apiOrigin: string
  /** The folder of the state file and of other files for the user. */
  readonly folder: string
  readonly scenario: SidecarScenario
  /** What uses the browser, apart from the scheduler's tasks. */
  browserUse: 'run' | 'review' | 'login' | 'tool' | null = null

  constructor(launch: LaunchArguments, scenario: SidecarScenario) {
    this.scenario = scenario
    this.apiOrigin = launch.apiOrigin
    this.folder = dirname(launch.db)
    mkdirSync(this.folder, { recursive: true })
    this.pace = new Pace(Number(process.env.ZELVORA_SIDECAR_SPEED ?? scenario.speed ?? 1))
    this.state = new StateFile(launch.db, { chromium: scenario.chromium ?? 'installed', users: {} })
    this.session = new ServiceSession(launch.apiOrigin, this.events, () => this.isWorking)
    this.windows = new BoardWindows(join(this.folder, 'board-windows'))
    for (const [id, user] of Object.entries(this.state.data.users)) {
      // A state file of an older version lacks newer fields.
      this.state.data.users[id] = { ...newUserState(Number(id)), ...user }
      user.tasks.filter(isRunning).forEach(interrupt)
      if (user.review.state === 'collecting') {
        Object.assign(user.review, { state: 'failed', error: 'sidecar_restarted' })
      }
    }
  }

  /** The signed-in user's state. Throws a 401 without a sign-in. */
  get user(): UserState {
    const user = this.userOrNull
    if (!user) throw refuse(401, 'auth_required')
    return user
  }

  get userOrNull(): UserState | null {
    const { userId } = this.session
    return userId === null ? null : (this.state.data.users[userId] ??= newUserState(userId))
  }

  /** The owner of the texts for LinkedIn. What they have just typed can be saved even if their session has expired. */
  get writerId(): number {
    const { ownerId } = this.session
    if (ownerId === null) throw refuse(401, 'auth_required')
    return ownerId
  }

  get writer(): UserState {
    return (this.state.data.users[this.writerId] ??= newUserState(this.writerId))
  }

  get isWorking(): boolean {
    return ['run', 'review'].includes(this.browserUse ?? '') || !!this.userOrNull?.tasks.some(isUnfinished)
  }

  /** Whether the browser is in use now. Queued tasks don't count. */
  get isBrowserBusy(): boolean {
    return this.user.tasks.some(isRunning) || this.browserUse !== null
  }

  /** The same for one board: runs of the others have windows of their own. */
  isBusyOn(board: Board): boolean {
    const runs = this.user.tasks.filter(({ platform }) => platform === board)
    return runs.some(isRunning) || this.browserUse !== null
  }

  /** Whether a run may be writing to people right now. */
  get isNetworking(): boolean {
    const { tasks } = this.user
    return this.browserUse === 'run' || tasks.some((task) => task.kind === 'networking' && isRunning(task))
  }

  /** Throws a 409 when the board is paused or not signed in to. */
  requireBoard(board: Board): void {
    if (this.user.paused.includes(board)) throw refuse(409, 'platform_paused')
    if (!this.user.sessions.includes(board)) throw refuse(409, `no_${board}_session`)
  }

  /** Called before each run. Throws a 409 unless the service confirms the sign-in. */
  async prepareRun(): Promise<void> {
    await this.session.confirm()
    const patience = this.reports.areKnown ? LIMITS_MS.known : LIMITS_MS.unknown
    await waitAtMost(patience, this.reports.learnLimits())
  }

  save(): void {
    this.state.save()
  }
}

const isRunning = (task: Task) => isUnfinished(task) && task.state !== 'queued'

function interrupt(task: Task): void {
  const now = new Date().toISOString()
  Object.assign(task, {
    state: 'interrupted',
    state_label: null,
    error: 'sidecar_restarted',
    attention: null,
    updated_at: now,
    finished_at: now,
  } satisfies Partial<Task>)
}
