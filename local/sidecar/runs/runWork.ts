/*
 * Pairs a run's program with readers for its counters. Program and readers share one mutable
 * tally: the program gets it when it is built, `stats` reads it during the run, and `result` adds
 * the stop reason. Building a work object starts nothing here.
 */
import { saveSnapshot } from '../linkedin/formSnapshots'
import type { Vacancy } from '../market/Vacancy'
import { networkingProgram, newNetworkingTally } from '../networking/networkingProgram'
import type { Sidecar } from '../Sidecar'
import {
  activeHhAccount,
  type ApplyParams,
  type NetworkingParams,
  type NetworkingTally,
  type Tally,
} from '../state/UserState'
import { applyProgram, newTally } from './applyProgram'
import type { Program } from './Run'

/** A program with access to its counters. */
export interface Work {
  program: Program
  /** The counters that the window shows during the run. */
  stats: () => Record<string, unknown>
  result: (stopReason: string) => Record<string, unknown>
}

export function applyWork(
  sidecar: Sidecar,
  params: ApplyParams,
  options: { accountId?: number; chosen?: Vacancy[] } = {},
): Work {
  const { user, reports } = sidecar
  const board = params.platform ?? 'hh'
  const tally: Tally = newTally(params)
  // Stays null when no id is given or the id matches no account.
  const account = user.hhAccounts.find(({ id }) => id === options.accountId) ?? null
  const program = applyProgram({
    user,
    params,
    account,
    tally,
    chosen: options.chosen,
    saveSnapshot: (vacancy) => saveSnapshot(sidecar.folder, vacancy),
    onApplied: (vacancy) => reports.add(user, vacancy),
    isAskingForLimit: () => reports.isAsking(board),
    isAtLimit: () => reports.left(board) <= 0,
  })
  return {
    program,
    // Only plain values pass: `applied: 3` stays, while `skip_reasons` and `vacancy_results` are
    // dropped.
    stats: () => Object.fromEntries(Object.entries(tally).filter(([, value]) => typeof value !== 'object')),
    // The deep clone separates the result from the tally, whose nested list and reasons a shallow
    // copy would still share.
    result: (stopReason) => ({ ...structuredClone(tally), stop_reason: stopReason }),
  }
}

export function networkingWork({ user }: Sidecar, params: NetworkingParams): Work {
  const tally: NetworkingTally = newNetworkingTally()
  return {
    program: networkingProgram(user.contacts, params, tally),
    stats: () => ({ ...tally }),
    // The counters go under `skip_reasons` here, not at the top level as in an apply result.
    result: (stopReason) => ({ skip_reasons: { ...tally }, stop_reason: stopReason }),
  }
}

/** The id of the active HH account, which new runs use. */
export const activeAccountId = ({ user }: Sidecar) => activeHhAccount(user)?.id
