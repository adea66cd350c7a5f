import * as auth from '@/auth'
import { API_ORIGIN } from '@/lib/apiOrigin'
import * as run from '@/stores/run'
import { createApi, setApiBase } from '@shared/api'
import * as serverRun from '@shared/lib/applyStatusStore'

setApiBase(API_ORIGIN)
createApi(auth.getAuthHeader)

/** Gives end-to-end tests a separate store and sign-in session in the application's real window. */
Object.assign(window, { storeInWindow: { auth, ...run, store: run.useRunStore(), serverRun } })
