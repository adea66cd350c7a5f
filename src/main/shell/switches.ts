/** What the environment may change. All but the browser's path belongs to development and tests. */
export interface Switches {
  /** The browser to run, in place of the one found on PATH. */
  browser?: string
  /** The data folder, in place of the user's own. */
  userData?: string
  /** Runs the window unseen. */
  headless: boolean
  /** Opens a DevTools port to every local program, so that tests can drive the page. */
  debugPort: boolean
  browserArgs: string[]
  /** Starts this build with all that it needs around it, where the host alone would lack its neighbours. */
  starter?: string[]
}

/** An installed copy takes none of the switches that would open the page or its data to others. */
export function readSwitches(env: NodeJS.ProcessEnv, isPackaged: boolean): Switches {
  const browser = env.ZELVORA_BROWSER || undefined
  if (isPackaged) return { browser, headless: false, debugPort: false, browserArgs: [] }
  return {
    browser,
    userData: env.ZELVORA_USER_DATA || undefined,
    headless: env.ZELVORA_HEADLESS === '1',
    debugPort: env.ZELVORA_DEBUG_PORT === '1',
    // A value may hold blanks of its own, so only a blank before the next switch parts them.
    browserArgs: env.ZELVORA_BROWSER_ARGS?.trim().split(/\s+(?=--)/) ?? [],
    starter: env.ZELVORA_STARTER ? [process.execPath, env.ZELVORA_STARTER] : undefined,
  }
}
