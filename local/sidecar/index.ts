/*
 * Builds the process from its parts, registers their routes on one router, then listens and
 * reports the port on standard output. The parts share a single `Sidecar`, which holds the state,
 * the session and the use of the browser. Parts that occupy the browser get `onFree`, through
 * which the scheduler is called once they are done. The callback given to `accountEndpoints`
 * prepares the work for the user of the current session.
 */
import { writeSync } from 'node:fs'
import { loadScenario } from '../scenarios'
import { listen } from '../shared/http'
import { accountEndpoints } from './account/accountEndpoints'
import { callService } from './account/serviceApi'
import { boardEndpoints } from './boards/boardEndpoints'
import { BoardLogin } from './boards/BoardLogin'
import { BrowserInstall } from './boards/BrowserInstall'
import { responseCheck } from './boards/responseCheck'
import { controlRoutes } from './control'
import { HttpInterface } from './httpInterface'
import { parseLaunchArguments } from './launchArguments'
import { answerEndpoints } from './linkedin/answerEndpoints'
import { draftEndpoints } from './linkedin/draftEndpoints'
import { linkedinEndpoints } from './linkedin/linkedinEndpoints'
import { profileTools } from './linkedin/profileTools'
import { publicationEndpoints } from './linkedin/publicationEndpoints'
import { ScheduledStart } from './linkedin/ScheduledStart'
import { networkingEndpoints } from './networking/networkingEndpoints'
import { ProcessLife } from './processLife'
import { ReviewQueue } from './runs/ReviewQueue'
import { runEndpoints } from './runs/runEndpoints'
import { Scheduler } from './runs/Scheduler'
import { SingleRun } from './runs/SingleRun'
import { taskEndpoints } from './runs/taskEndpoints'
import { Sidecar } from './Sidecar'
import { seedUser } from './state/seedUser'

/**
 * A small local version of the program that works on the job boards. The application starts it and talks to it in the
 * same way as the real one. Only the boards are simulated.
 */
const launch = parseLaunchArguments(process.argv.slice(2))
/**
 * `||` rather than `??`, so an empty variable also selects the `first` scenario.
 */
const sidecar = new Sidecar(launch, loadScenario(process.env.ZELVORA_SCENARIO || 'first').sidecar)
const life = new ProcessLife(() => sidecar.state.flush())
const scheduler = new Scheduler(sidecar)
/**
 * Callers must release the browser before they call this, or the scheduler would still find it in
 * use.
 */
const onFree = () => scheduler.pump()
const single = new SingleRun(sidecar, onFree)
const review = new ReviewQueue(sidecar, onFree)
const login = new BoardLogin(sidecar, onFree)
const install = new BrowserInstall(sidecar)
const schedule = new ScheduledStart(sidecar, scheduler)

/**
 * The board windows' pages are passed separately because they are served without the launch token;
 * the routes added below require it.
 */
const http = new HttpInterface(launch.token, sidecar.windows.pages)
const { routes } = http
routes
  .on('GET', '/events', (call) => sidecar.events.open(call))
  .on('GET', '/health', () => {
    // May be null, as this route also answers while nobody is signed in.
    const user = sidecar.userOrNull
    // A saved `hh` session becomes `hh_session: 'saved'`. Boards without a session are left out
    // rather than reported as missing.
    const saved = (user?.sessions ?? []).map((board) => [`${board}_session`, 'saved'])
    return {
      ok: true,
      running: single.current !== null,
      chromium: install.chromium,
      resumable: user?.tasks.at(-1)?.state === 'interrupted',
      ...(Object.fromEntries(saved) as Record<string, string>),
    }
  })
/**
 * The user whose work the scheduler and runs currently hold; null until the callback below first
 * runs.
 */
let workingFor: number | null = null
accountEndpoints(routes, sidecar, () => {
  const { userId } = sidecar.session
  if (workingFor !== userId) {
    // After a session has ended, someone else may sign in: the former user's work doesn't go on in their window.
    for (const run of [...scheduler.running, single.current, review.current]) run?.stop('cancelled')
    // Does nothing when no sign-in is open. Otherwise the former user's window closes and can't
    // store a session for the new user.
    login.finish({ ok: false, error: 'closed' })
    sidecar.reports.forgetLimits()
  }
  workingFor = userId
  // Seeds only while no user's data is stored, so existing data is never mixed with the sample. It
  // comes before `pump`, which can then take up seeded tasks.
  if (!Object.keys(sidecar.state.data.users).length) seedUser(sidecar, scheduler)
  scheduler.pump()
  sidecar.reports.send()
})
taskEndpoints(routes, sidecar, scheduler)
runEndpoints(routes, sidecar, { scheduler, single, review })
networkingEndpoints(routes, sidecar)
boardEndpoints(routes, sidecar, login, install)
linkedinEndpoints(routes, sidecar)
answerEndpoints(routes, sidecar)
draftEndpoints(routes, sidecar)
publicationEndpoints(routes, sidecar, onFree)
profileTools(routes, sidecar, onFree)
responseCheck(routes, sidecar, onFree)
// Receives the same instances as the routes above, so test commands act on the live runs, windows
// and sign-ins.
controlRoutes(routes, { sidecar, life, scheduler, single, review, login, install, schedule })

void listen(http.handle, launch.port).then(({ port }) => {
  // Set before the port is announced: window URLs contain it, and a request that opens a window
  // could follow at once.
  sidecar.windows.port = port
  // The starting program reads one line of JSON, such as `{"port":51234}`. The synchronous write
  // puts it out before the code goes on.
  writeSync(1, `${JSON.stringify({ port })}\n`)
  // Connects to the service while the window is still loading: it waits for the first sign-in check.
  void callService(launch.apiOrigin, '/health', { timeoutMs: 3000 })
})
