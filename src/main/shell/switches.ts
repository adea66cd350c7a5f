/** Settings from environment variables. All except `browser` are for development and tests. */
export interface Switches {
  /** The browser to use instead of the one on PATH. */
  browser?: string
  /** The data folder to use instead of the default one. */
  userData?: string
  /** Runs the browser without a visible window. */
  headless: boolean
  /** Opens a DevTools port, so that tests can control the page. Any local program could do the same. */
  debugPort: boolean
  browserArgs: string[]
  /** The command that starts this build together with the local service and sidecar. */
  starter?: string[]
}

/** Reads the settings. An installed copy ignores those that would give others access to the page or its data. */
export function readSwitches(env: NodeJS.ProcessEnv, isPackaged: boolean): Switches {
  const browser = env.ZELVORA_BROWSER || undefined
  if (isPackaged) return { browser, headless: false, debugPort: false, browserArgs: [] }
  return {
    browser,
    userData: env.ZELVORA_USER_DATA || undefined,
    headless: env.ZELVORA_HEADLESS === '1',
    debugPort: env.ZELVORA_DEBUG_PORT === '1',
    // Values can contain spaces, so split only before the next `--`.
    browserArgs: env.ZELVORA_BROWSER_ARGS?.trim().split(/\s+(?=--)/) ?? [],
    starter: env.ZELVORA_STARTER
      ? ['env', `ZELVORA_SCENARIO=${env.ZELVORA_SCENARIO}`, process.execPath, env.ZELVORA_STARTER]
      : undefined,
  }
}
