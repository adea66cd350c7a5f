/*
 * Passes each profile request through one wrapper, which connects first and then makes the call.
 * Without a client the result is the code `not_ready`; an answer that arrives is returned
 * unchanged, even if it reports a failure itself.
 */
import type { SidecarClient } from '@/lib/SidecarClient'
import type { LinkedInProfileAddRequest, LinkedInProfileApplyRequest } from '@shared/lib/profileTools'
import { init } from './connection'
import { refused } from './launchParams'

/** Runs a profile tool of the sidecar. A failure is returned as a code, not thrown. */
async function viaSidecar<T>(
  call: (client: SidecarClient) => Promise<T>,
): Promise<T | { ok: false; error: string }> {
  const client = await init()
  if (!client) return refused('not_ready')
  // Any rejection becomes `network`, a refusal by the sidecar included, so callers can't tell the
  // two apart by the code.
  return call(client).catch(() => refused('network'))
}

export const scrapeLinkedInProfile = () => viaSidecar((client) => client.scrapeLinkedInProfile())

export const scrapeLinkedInProfileSections = () =>
  viaSidecar((client) => client.scrapeLinkedInProfileSections())

export const pullHhResume = () => viaSidecar((client) => client.pullHhResume())

export const applyLinkedInProfile = (payload: LinkedInProfileApplyRequest) =>
  viaSidecar((client) => client.applyLinkedInProfile(payload))

export const addLinkedInProfileEntries = (payload: LinkedInProfileAddRequest) =>
  viaSidecar((client) => client.addLinkedInProfileEntries(payload))
