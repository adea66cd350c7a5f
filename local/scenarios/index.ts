/*
 * Maps scenario names to the data that the local service and sidecar start with. Importing it
 * builds every scenario at once, so their relative times count from that moment and not from the
 * call to `loadScenario`.
 */
import { accounts } from './accounts'
import { busy } from './busy'
import { captcha } from './captcha'
import { everyday } from './default'
import { empty } from './empty'
import { expired } from './expired'
import { first } from './first'
import type { Scenario } from './Scenario'
import { serverCaptcha, serverQueue, serverRun, serverSpent } from './serverRuns'
import { staleChoices } from './staleChoices'

/**
 * The keys are the names a caller passes, and the error message lists them in this order.
 */
const SCENARIOS: Record<string, Scenario> = {
  default: everyday,
  first,
  captcha,
  busy,
  empty,
  accounts,
  expired,
  'stale-choices': staleChoices,
  'server-run': serverRun,
  'server-queue': serverQueue,
  'server-captcha': serverCaptcha,
  'server-spent': serverSpent,
}

/** Returns the scenario with that name, or throws an error that lists all names. */
export function loadScenario(name: string): Scenario {
  // Without the `hasOwn` check a name such as `constructor` would find an inherited member of the
  // object and pass for a scenario.
  const scenario = Object.hasOwn(SCENARIOS, name) ? SCENARIOS[name] : undefined
  if (!scenario)
    throw new Error(`unknown scenario "${name}"; there are: ${Object.keys(SCENARIOS).join(', ')}`)
  return scenario
}
