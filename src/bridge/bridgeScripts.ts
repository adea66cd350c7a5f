import { randomUUID } from 'node:crypto'
import { CALL_CHANNELS, type DesktopCalls, type DesktopPushes, PUSH_CHANNELS } from './channels'
import { guardScript } from './guardScript'
import { pageScript } from './pageScript'
import { relayScript } from './relayScript'

interface BridgeScripts {
  /** Runs in the page's own JavaScript world, before the page's scripts. */
  page: string
  /** Runs in the isolated world, after `page`. */
  isolated: string
}

/** Returns the scripts that run in the window. They do nothing unless its address is `page`. */
export function bridgeScripts(page: string): BridgeScripts {
  const handover = randomUUID()
  return {
    page: invoke(pageScript, {
      page,
      handover,
      calls: Object.entries(CALL_CHANNELS) as [keyof DesktopCalls, string][],
      pushes: Object.entries(PUSH_CHANNELS) as [keyof DesktopPushes, string][],
    }),
    isolated: `${invoke(relayScript, { page, handover })};${invoke(guardScript, { page })}`,
  }
}

const invoke = <T>(script: (setup: T) => void, setup: T) => `(${script.toString()})(${JSON.stringify(setup)})`
