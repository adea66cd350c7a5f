import { fileURLToPath } from 'node:url'

/** The repository's root. */
export const ROOT = fileURLToPath(new URL('../../', import.meta.url)).replace(/\/$/, '')

/** Where builds go. Several people (or test runs) that share a checkout each set a folder of their own. */
export const DIST = process.env.ZELVORA_DIST ? `${ROOT}/${process.env.ZELVORA_DIST}` : `${ROOT}/dist`

/** Where the local service listens unless a start says otherwise; a plain build of the window talks to it. */
export const LOCAL_PORT = 4780
