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

/** The choices with which the user has started a review. */
interface RoastOrder {
  /** Null for an old stored review that doesn't have it. */
  sourceKind: SourceKind | null
  /** The reviewed text. Null for a resume on HH, which the server reads by itself. */
  previewSourceText: string | null
  /** The address of the resume that is reviewed or, for another text, of the one that will get the edits. */
  resumeUrl: string | null
  requiredSections: ResumeSectionKey[]
  modelId: string | null
  preset: RoastPreset['id']
}

/** A review, the edits that the AI has proposed after it, and the result of applying them. */
export interface RoastRun extends RoastOrder {
  readonly scope: AnalysisScope | null
  readonly runId: string
  status: 'streaming' | 'complete'
  /** The text of the review, as far as it has arrived. */
  roastText: string
  /** The AI is still writing the review. */
  isWriting: boolean
  wasStreamingInterrupted: boolean
  /** When the review was stored, if the page has restored it. */
  restoredAtIso: string | null
  error: string

  /** The proposed texts, with the user's changes. Null until the AI has answered. */
  proposed: ResumeSections | null
  /**
   * The texts on HH in the same sections, as far as they are known. After an apply these are still the old ones, until
   * the user makes the next change.
   */
  previous: ResumeSections | null
  aiComments: string
  isLoadingProposed: boolean
  proposedError: string
  regeneratingSection: 'skills' | 'experience' | null
  /**
   * The number of requests for a new version of a section. Only the answer to the latest one counts. Giving up a
   * request increases it, too.
   */
  regenerations: number
  regenerationError: string
  /**
   * The texts that a new version from the AI has replaced, by section. The user can return to them until they edit the
   * new one.
   */
  replaced: ReplacedPlans
  /** The text in the field for skills, exactly as the user has typed it. */
  skillsDraft: string
  checked: Ticks
  /** The user has edited the proposed texts. */
  hasOwnEdits: boolean
  /** The rows in which the old text is expanded. */
  expandedPrev: Record<string, boolean>

  /** Set while edits are being written to HH or undone there. */
  writing: 'apply' | 'undo' | null
  applyResult: ApplyResult | null
  /**
   * The texts that the last successful apply has written to HH. Null after an undo, and as soon as `previous` contains
   * them.
   */
  appliedSections: ResumeSections | null
  /**
   * The rows that have ever been applied. They stay visible even though HH has the same text, so that the user can
   * change it again.
   */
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

/** Whether the AI can propose edits. For that the server needs the reviewed text, unless it is a resume on HH. */
export const hasPreviewSource = ({ sourceKind, previewSourceText }: RoastRun): boolean =>
  sourceKind === 'resume' || (sourceKind !== null && isLongEnough(previewSourceText ?? ''))

const MIN_TEXT_LENGTH = 50
export const isLongEnough = (text: string): boolean => text.trim().length >= MIN_TEXT_LENGTH

export function showPlan(run: RoastRun, plan: ResumeSections): void {
  run.proposed = plan
  run.skillsDraft = plan.skills?.join(', ') ?? ''
  if (plan.experience) run.checked.experienceIdx = new Set(proposedJobs(plan))
}

/** Returns the current texts on HH, as far as they are known. */
const onHh = ({ previous, appliedSections }: RoastRun): ResumeSections | null =>
  appliedSections ? afterApply(previous, appliedSections) : previous

/** Returns the proposed texts that HH doesn't have yet. */
export const openChanges = (run: RoastRun): ResumeSections =>
  run.proposed ? changesOf(run.proposed, onHh(run)) : {}

/** Returns the texts that an apply would write to HH. */
export const selectionOf = (run: RoastRun): ResumeSections => chosenSections(openChanges(run), run.checked)

/**
 * Makes the applied texts the new `previous`, with which the proposals are compared. That isn't done right after an
 * apply, because the old texts are needed to notice an undo.
 */
export function compareWithApplied(run: RoastRun): void {
  run.previous = onHh(run)
  run.appliedSections = null
}

/** Whether the user has edited texts that HH doesn't have. A new review would delete them. */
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
    // After an undo, HH is in the same state as before the apply.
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
  // Another version may have been saved on the server since, so this result can only be undone in the history.
  if (record.appliedResult) run.applyResult = { ...record.appliedResult, can_undo: false }
  run.appliedSections = record.appliedSections ?? null
  run.appliedRows = new Set(rowsIn(run.appliedSections ?? {}))
  return run
}

/** Stores the review in the browser, unless a newer one has taken its place there. */
export const saveRun = (run: RoastRun): void => updateAnalysis(run.scope, run.runId, recordOf(run))

/**
 * Runs a request that belongs to a review. If the user leaves the page and comes back, the page finds the same `run`
 * object again and still gets the answer.
 */
export async function whileUnderWay(run: RoastRun, work: () => Promise<void>): Promise<void> {
  const others = inflightPreview(run.runId)?.settled
  const done = work().finally(() => saveRun(run))
  trackPreview(run.runId, { run, settled: Promise.allSettled([others, done]) })
  await done
}
