/*
 * Turns a scenario's description into the user state of a sidecar: sessions, accounts, drafts and
 * tasks. Earlier runs are created through the scheduler and stepped in a plain loop, so their
 * results come from the run code itself. Only their timestamps are moved into the past afterwards.
 * The state is saved once, at the end.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SeedApplications, SeedDraft, SeedRun } from '../../scenarios/Scenario'
import { EMPTY_DRAFT, newDraft, type StoredDraft } from '../linkedin/drafts'
import type { Scheduler } from '../runs/Scheduler'
import type { Sidecar } from '../Sidecar'
import { type ApplyParams, newHhAccount, type Task } from './UserState'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
/**
 * Bounds the loop in seedRun for a run whose task never gets a finished_at.
 */
const MAX_STEPS = 2000

/** Fills the first user's state from the scenario. Its runs are really carried out, but without waiting. */
export function seedUser(sidecar: Sidecar, scheduler: Scheduler): void {
  const { user, scenario } = sidecar
  user.sessions = [...(scenario.sessions ?? [])]
  // Ids count from 1. The first account is active unless its own is_active says otherwise, because
  // the spread comes last.
  user.hhAccounts = (scenario.hhAccounts ?? []).map((account, index) =>
    newHhAccount(index + 1, { is_active: index === 0 ? 1 : 0, ...account }),
  )
  // Must precede the runs, since applyParams reads user.runSettings and user.filters. The clone
  // keeps later changes out of the scenario object.
  Object.assign(user, structuredClone(scenario.saved ?? {}))
  user.drafts = (scenario.drafts ?? []).map((draft) => seedDraft(sidecar.writerId, draft))
  for (const run of scenario.runs ?? []) seedRun(sidecar, scheduler, run)
  // The service's part of the scenario already counts these runs.
  user.unreported = []
  sidecar.save()
}

function seedDraft(ownerId: number, { editedDaysAgo, archived, ...content }: SeedDraft): StoredDraft {
  const edited = new Date(Date.now() - editedDaysAgo * DAY_MS)
  const stored = newDraft(crypto.randomUUID(), ownerId, { ...EMPTY_DRAFT, ...content }, edited)
  if (archived) stored.draft.archived_at = edited.toISOString()
  return stored
}

function seedRun(sidecar: Sidecar, scheduler: Scheduler, seed: SeedRun): void {
  const { board, steps, stoppedBy, needs, tookMinutes } = seed
  const task =
    'networking' in seed
      ? scheduler.create('networking', board, seed.networking)
      : scheduler.create('apply', board, applyParams(sidecar, seed))
  const run = scheduler.runOf(task.task_id)
  // Without tookMinutes the run is still going, so it takes only the steps asked for, or none.
  // Otherwise it steps until its task finishes.
  const goesOn = tookMinutes === undefined
  for (let step = 0; run && step < (steps ?? (goesOn ? 0 : MAX_STEPS)) && !task.finished_at; step++)
    run.step()
  if (needs) run?.ask(needs, 'Реши капчу в окне браузера.')
  if (stoppedBy) run?.stop(stoppedBy)
  setTimes(task, seed)
}

function applyParams(sidecar: Sidecar, seed: SeedApplications): ApplyParams {
  const { board, query, target, check, noResume } = seed
  // The order decides: runSettings may replace the values above it, but not the filters, dry run
  // or resume below it.
  return {
    query,
    target_vacancies: target,
    use_cover_letter: true,
    platform: board,
    ...sidecar.user.runSettings,
    filters: sidecar.user.filters[board] ?? {},
    ...(check ? { easy_apply_dry_run: true } : {}),
    ...(board === 'linkedin' && !noResume ? { resume_path: seedResume(sidecar.folder) } : {}),
  }
}

/** Creates the resume file of earlier runs, which is needed to repeat them. */
function seedResume(folder: string): string {
  const file = join(folder, 'Резюме — Анна Соколова.txt')
  if (!existsSync(file)) writeFileSync(file, 'Анна Соколова\nАналитик данных\n')
  return file
}

function setTimes(task: Task, { startedMinutesAgo, tookMinutes }: SeedRun): void {
  const start = Date.now() - startedMinutesAgo * MINUTE_MS
  const at = (time: number) => new Date(time).toISOString()
  task.created_at = at(start)
  if (task.started_at) task.started_at = at(start + 2000)
  // With startedMinutesAgo 90 and tookMinutes 30, the task ended 60 minutes ago.
  if (task.finished_at && tookMinutes !== undefined) {
    task.finished_at = at(start + tookMinutes * MINUTE_MS)
    task.updated_at = task.finished_at
  }
}
