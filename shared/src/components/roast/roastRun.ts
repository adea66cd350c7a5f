import { reactive } from 'vue'
import { newOperationId, type ResumeSectionKey, type ResumeSections, type RoastPreset } from '@shared/api'
import {
  type AnalysisScope,
  type ApplyResult,
  type ReplacedPlans,
  type RoastRunData,
  type RoastRunRecord,
  updateAnalysis,
} from '@shared/lib/resumeAnalysisStorage'
import { inflightPreview, trackPreview } from '@shared/lib/roastPreviewRuns'
import {
  afterApply,
  changesOf,
  chosenSections,
  countSections,
  proposedJobs,
  type RowKey,
  rowsIn,
  type Ticks,
} from './planChanges'

export type SourceKind = 'resume' | 'pdf' | 'text'

/** What a review is asked for. */
interface RoastOrder {
  /** Null if a stored review doesn't tell. */
  sourceKind: SourceKind | null
  /** The reviewed text, unless it is a resume on HH. */
  previewSourceText: string | null
  /** The resume that is reviewed, or to which the edits will go. */
  resumeUrl: string | null
  requiredSections: ResumeSectionKey[]
  modelId: string | null
  preset: RoastPreset['id']
}

/** One review of a resume, the edits that it leads to, and what became of them. */
export interface RoastRun extends RoastOrder {
  readonly scope: AnalysisScope | null
  readonly runId: string
  status: 'streaming' | 'complete'
  /** The whole review so far. */
  roastText: string
  /** The text is still arriving. */
  isWriting: boolean
  wasStreamingInterrupted: boolean
  /** When it was stored, if the page has brought it back. */
  restoredAtIso: string | null
  error: string

  /** The proposed edits, as the user has changed them. Null until there are any. */
  proposed: ResumeSections | null
  /** The same sections on HH, as far as known. After an apply it is their text from before, until the next edit. */
  previous: ResumeSections | null
  aiComments: string
  isLoadingProposed: boolean
  proposedError: string
  regeneratingSection: 'skills' | 'experience' | null
  /** Counts the requests for a section, and the ones given up: the answer to an earlier request is ignored. */
  regenerations: number
  regenerationError: string
  /** By section, from before the AI wrote it anew: until the user edits the new text. */
  replaced: ReplacedPlans
  /** The field for skills as it was typed, from which the list is read. */
  skillsDraft: string
  checked: Ticks
  /** The user has changed the proposed texts. */
  hasOwnEdits: boolean
  /** The rows that show what is on HH now. */
  expandedPrev: Record<string, boolean>

  /** What is being done on HH. */
  writing: 'apply' | 'undo' | null
  applyResult: ApplyResult | null
  /** What the last successful apply has written, unless it was undone or `previous` has it by now. */
  appliedSections: ResumeSections | null
  /** Rows that were applied at any time. They stay when HH has their text, so that it can be changed once more. */
  appliedRows: Set<RowKey>
  undoDone: boolean
}

const freshTicks = (): Ticks => ({ title: true, skills: true, about: true, experienceIdx: new Set() })

export function createRun(
  scope: AnalysisScope | null,
  order: RoastOrder,
  runId = newOperationId(),
): RoastRun {
  return reactive({
    ...order,
    scope,
    runId,
    status: 'streaming',
    roastText: '',
    isWriting: false,
    wasStreamingInterrupted: false,
    restoredAtIso: null,
    error: '',
    proposed: null,
    previous: null,
    aiComments: '',
    isLoadingProposed: false,
    proposedError: '',
    regeneratingSection: null,
    regenerations: 0,
    regenerationError: '',
    replaced: {},
    skillsDraft: '',
    checked: freshTicks(),
    hasOwnEdits: false,
    expandedPrev: {},
    writing: null,
    applyResult: null,
    appliedSections: null,
    appliedRows: new Set(),
    undoDone: false,
  })
}

/** Whether edits can be proposed: the server reads a resume on HH by itself, any other text must still be here. */
export const hasPreviewSource = ({ sourceKind, previewSourceText }: RoastRun): boolean =>
  sourceKind === 'resume' || (sourceKind !== null && isLongEnough(previewSourceText ?? ''))

const MIN_TEXT_LENGTH = 50
export const isLongEnough = (text: string): boolean => text.trim().length >= MIN_TEXT_LENGTH

export function showPlan(run: RoastRun, plan: ResumeSections): void {
  run.proposed = plan
  run.skillsDraft = plan.skills?.join(', ') ?? ''
  if (plan.experience) run.checked.experienceIdx = new Set(proposedJobs(plan))
}

/** What HH has now, as far as known. */
const onHh = ({ previous, appliedSections }: RoastRun): ResumeSections | null =>
  appliedSections ? afterApply(previous, appliedSections) : previous

/** The proposed edits that HH doesn't have. */
export const openChanges = (run: RoastRun): ResumeSections =>
  run.proposed ? changesOf(run.proposed, onHh(run)) : {}

/** What an apply would write to HH. */
export const selectionOf = (run: RoastRun): ResumeSections => chosenSections(openChanges(run), run.checked)

/** From now on, the edits are compared with what was applied. Until then, a rollback can be told from `previous`. */
export function compareWithApplied(run: RoastRun): void {
  run.previous = onHh(run)
  run.appliedSections = null
}

/** Whether a new review would lose texts of the user: HH doesn't have them as they stand here. */
export function hasUnsavedTexts(run: RoastRun | RoastRunRecord | null): boolean {
  if (!run?.hasOwnEdits) return false
  const { appliedSections, proposed, previous } = run
  const lost = appliedSections
    ? changesOf(appliedSections, proposed ?? null)
    : changesOf(proposed ?? {}, previous ?? null)
  return countSections(lost) > 0
}

export const ticksOf = ({ checked }: RoastRun) => ({ ...checked, experienceIdx: [...checked.experienceIdx] })

export function recordOf(run: RoastRun): RoastRunData {
  return {
    runId: run.runId,
    resumeUrl: run.resumeUrl ?? '',
    sourceKind: run.sourceKind,
    sourceText: run.previewSourceText,
    requiredSections: run.requiredSections,
    modelId: run.modelId,
    preset: run.preset,
    status: run.status,
    roastText: run.roastText,
    proposed: run.proposed,
    previous: run.previous,
    comments: run.aiComments,
    hasOwnEdits: run.hasOwnEdits,
    replaced: run.replaced,
    ticks: ticksOf(run),
    ...(run.isLoadingProposed
      ? { previewStatus: 'pending' }
      : run.proposedError
        ? { previewStatus: 'error', previewError: run.proposedError }
        : run.proposed && { previewStatus: 'complete' }),
    // After an undo, HH is as if nothing had been applied.
    appliedResult: run.undoDone ? null : run.applyResult,
    appliedSections: run.appliedSections,
  }
}

export function runOf(scope: AnalysisScope, record: RoastRunRecord): RoastRun {
  const order: RoastOrder = {
    sourceKind: record.sourceKind ?? null,
    previewSourceText: record.sourceText ?? null,
    resumeUrl: record.resumeUrl || null,
    requiredSections: record.requiredSections ?? [],
    modelId: record.modelId ?? null,
    preset: record.preset ?? '',
  }
  const run = createRun(scope, order, record.runId)
  run.status = record.status
  run.roastText = record.roastText
  run.previous = record.previous ?? null
  run.aiComments = record.comments ?? ''
  run.hasOwnEdits = record.hasOwnEdits ?? false
  run.replaced = record.replaced ?? {}
  run.proposedError = record.previewStatus === 'error' ? (record.previewError ?? '') : ''
  if (record.proposed) showPlan(run, record.proposed)
  if (record.ticks) run.checked = { ...record.ticks, experienceIdx: new Set(record.ticks.experienceIdx) }
  // The server may have saved other versions since then, so the undo is left to the history.
  if (record.appliedResult) run.applyResult = { ...record.appliedResult, can_undo: false }
  run.appliedSections = record.appliedSections ?? null
  run.appliedRows = new Set(rowsIn(run.appliedSections ?? {}))
  return run
}

/** Stores the review as it is now, unless a later one has taken its place. */
export const saveRun = (run: RoastRun): void => updateAnalysis(run.scope, run.runId, recordOf(run))

/**
 * Does something that a review has to wait for. Until it has ended, the window knows the review even when its page is
 * gone, so whoever returns finds it waiting, and the answer where it belongs.
 */
export async function whileUnderWay(run: RoastRun, work: () => Promise<void>): Promise<void> {
  const others = inflightPreview(run.runId)?.settled
  const done = work().finally(() => saveRun(run))
  trackPreview(run.runId, { run, settled: Promise.allSettled([others, done]) })
  await done
}
