import type { Router } from '../shared/http'
import type { BoardLogin } from './boards/BoardLogin'
import type { BrowserInstall } from './boards/BrowserInstall'
import { refuse } from './body'
import { sendBurst } from './eventBurst'
import type { StreamEvent } from './eventStream'
import type { ScheduledStart } from './linkedin/ScheduledStart'
import type { ProcessLife } from './processLife'
import type { ReviewQueue } from './runs/ReviewQueue'
import type { Need, Outcome, Run } from './runs/Run'
import type { Scheduler } from './runs/Scheduler'
import type { SingleRun } from './runs/SingleRun'
import type { Sidecar } from './Sidecar'
import type { UserState } from './state/UserState'

interface Parts {
  sidecar: Sidecar
  life: ProcessLife
  scheduler: Scheduler
  single: SingleRun
  review: ReviewQueue
  login: BoardLogin
  install: BrowserInstall
  schedule: ScheduledStart
}

/** Without `task_id` the command is for the active run. */
interface RunCommand {
  task_id?: string
  steps?: number
  ask?: Need
  settle?: Outcome
  stop?: string
}

/**
 * Commands for tests and tools, which need the `X-Local-Token`. `/__control/faults` and `/__control/requests` work as
 * in the local service. Further ones:
 *
 *   POST   /__control/pace     { speed }: 1 is normal, 0 stops all work
 *   POST   /__control/run      a `RunCommand`: do steps at once, ask for the user's help, give it, or stop the run
 *   POST   /__control/events   { events: [...] } sends these; { tasks, events: N } sends N events of new tasks;
 *                              { break: true } closes all event streams
 *   POST   /__control/session  { renew | lose: true }: renews or drops the service's sign-in token
 *   POST   /__control/user     { sessions?, paused?, unconfirmed?, ... }: replaces parts of the user's state
 *   POST   /__control/login    { outcome: "ok" | "rejected" | "closed", login? }: finishes the current board sign-in
 *   POST   /__control/browser  { chromium?, fail? }: whether it is installed, and whether the next download fails
 *   POST   /__control/clock    { now }: sets the time for the LinkedIn schedule
 *   GET    /__control/windows  the open board windows; DELETE closes the newest
 *   POST   /__control/process  { ignore_signals?, crash? }: also returns the ids of the process and its worker
 */
export function controlRoutes(routes: Router, parts: Parts): void {
  const { sidecar, life, scheduler, single, review, login, install, schedule } = parts
  const on = <T>(name: string, act: (command: T) => unknown) =>
    routes.on('POST', `/__control/${name}`, async ({ body }) => ({
      ok: true,
      ...((await act((body ?? {}) as T)) as object | undefined),
    }))

  const runOf = (id?: string): Run => {
    const running = () => sidecar.user.tasks.map((task) => scheduler.runOf(task.task_id)).find(Boolean)
    const run = id ? scheduler.runOf(id) : (single.current ?? review.current ?? running())
    if (!run) throw refuse(404, 'nothing_runs')
    return run
  }

  on<{ speed: number }>('pace', ({ speed }) => {
    sidecar.pace.speed = speed
  })
  on<RunCommand>('run', ({ task_id: id, steps = 0, ask, settle, stop }) => {
    const run = runOf(id)
    for (let step = 0; step < steps; step++) run.step()
    if (ask)
      run.ask(ask, ask === 'captcha' ? 'Реши капчу в окне браузера.' : 'Нажми «Submit» в окне браузера.')
    if (settle) run.settle(settle)
    if (stop) run.stop(stop)
  })
  on<{ events?: StreamEvent[] | number; tasks?: number; break?: boolean }>('events', async (command) => {
    if (command.break) sidecar.events.breakAll()
    if (Array.isArray(command.events)) for (const event of command.events) sidecar.events.send(event)
    else if (command.events) await sendBurst(sidecar, scheduler.records, command.tasks ?? 1, command.events)
  })
  on<{ renew?: boolean; lose?: boolean }>('session', async ({ renew, lose }) => {
    if (renew) await sidecar.session.keepFresh(true)
    if (lose) sidecar.session.lose()
  })
  on<Partial<UserState>>('user', (fields) => {
    Object.assign(sidecar.user, fields)
    sidecar.save()
  })
  on<{ outcome: 'ok' | 'rejected' | 'closed'; login?: string }>('login', ({ outcome, login: name }) => {
    const ended = login.finish(outcome === 'ok' ? { ok: true } : { ok: false, error: outcome }, name)
    if (!ended) throw refuse(404, 'no_login')
  })
  on<{ chromium?: 'installed' | 'missing'; fail?: boolean }>('browser', ({ chromium, fail }) => {
    if (chromium) sidecar.state.data.chromium = chromium
    if (fail !== undefined) install.willFail = fail
  })
  on<{ now: string }>('clock', ({ now }) => schedule.pretendNow(Date.parse(now)))
  on<{ ignore_signals?: boolean; crash?: boolean }>('process', ({ ignore_signals: ignore, crash }) => {
    // A test may kill the process next, within the delay of the last write.
    sidecar.state.flush()
    if (ignore !== undefined) life.ignoreSignals(ignore)
    if (crash) life.crash()
    return { pid: process.pid, worker_pid: life.workerPid }
  })
  routes
    .on('GET', '/__control/windows', () => ({ windows: sidecar.windows.list }))
    .on('DELETE', '/__control/windows', () => ({ ok: sidecar.windows.closeNewest() }))
}
