import * as auth from '@/auth'
import * as run from '@/stores/run'

/** For end-to-end tests: a run store and a sign-in session of their own in the application's real window. */
Object.assign(window, { storeInWindow: { auth, ...run, store: run.useRunStore() } })
