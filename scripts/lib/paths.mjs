import { fileURLToPath } from 'node:url'

/** The root folder of the repository. */
export const ROOT = fileURLToPath(new URL('../../', import.meta.url)).replace(/\/$/, '')

/**
 * The output folder of builds. ZELVORA_DIST selects another one, for example for test runs that share a checkout.
 */
export const DIST = process.env.ZELVORA_DIST ? `${ROOT}/${process.env.ZELVORA_DIST}` : `${ROOT}/dist`

/** The default port of the local service. The window is built to use it. */
export const LOCAL_PORT = 4780
