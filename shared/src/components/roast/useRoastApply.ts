import { computed, reactive, watch } from 'vue'
import { api, ApiError, type ResumeSections, type RewriteResult } from '@shared/api'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { isAnalysisScopeActive } from '@shared/lib/resumeAnalysisStorage'
import { resumeRevision, resumeRollbacks } from '@shared/lib/resumeRevision'
import { resumesQuery } from '@shared/lib/serverQueries'
import { isRecord } from '@shared/utils/isRecord'
import { plainCopy } from '@shared/utils/plainCopy'
import { withoutNulls } from '@shared/utils/withoutNulls'
import { changesOf, refusedSections, rowsIn, SECTION_KEYS } from './planChanges'
import { formatRoastError } from './roastErrors'
import {
  compareWithApplied,
  hasPreviewSource,
  type RoastRun,
  saveRun,
  selectionOf,
  whileUnderWay,
} from './roastRun'
import type { RoastState } from './roastState'
import type { RoastPlan } from './useRoastPlan'

/** Writes the ticked edits to the resume on HH, and can undo the last ones. */
export function useRoastApply(page: RoastState, plan: RoastPlan, canReadHh: () => boolean) {
  const alreadyApplied = computed(() => {
    const { run } = page
    return Boolean(run?.applyResult?.ok && !run.undoDone && plan.selectedCount === 0)
  })
  const applyBlocked = computed(() => {
    const { run, selectedResume } = page
    return !run?.resumeUrl || !selectedResume || !hasPreviewSource(run) || !canReadHh()
  })

  /** Returns the current review, or null if its edits can't be applied or undone now. */
  function freeRun(): RoastRun | null {
    const { run } = page
    return run && isAnalysisScopeActive(run.scope) && !run.writing && !run.regeneratingSection ? run : null
  }

  async function applySelected(): Promise<void> {
    const run = freeRun()
    if (!run || applyBlocked.value || alreadyApplied.value || plan.selectedCount === 0) return
    run.writing = 'apply'
    run.error = ''
    const sections = plainCopy(selectionOf(run))
    await whileUnderWay(run, async () => {
      try {
        const answer = await api.rewriteApply(sections, run.modelId, run.resumeUrl)
        if (answer.ok || !answer.error) show(run, answer, sections)
        else run.error = t(answer.error)
      } catch (failure) {
        const found = isAnswerLost(failure) && (await findApplied(run, sections))
        if (found) show(run, found, sections)
        else run.error = formatRoastError(failure, t('Ошибка применения'))
      }
      run.writing = null
    })
  }

  function show(run: RoastRun, { ok = false, ...rest }: RewriteResult, sent: ResumeSections): void {
    const { message = '', applied_sections = [], can_undo = false, snapshot_id = null } = withoutNulls(rest)
    const refused = ok ? refusedSections(sent, applied_sections) : []
    run.applyResult = { ok, message, applied_sections, refused, can_undo, snapshot_id }
    run.undoDone = false
    // An undo restores the texts from before this apply, so the page has to compare with them and not with older ones.
    compareWithApplied(run)
    if (!ok) return
    const taken = Object.entries(sent).filter(([key]) => !refused.some((other) => other === key))
    run.appliedSections = Object.fromEntries(taken)
    for (const row of rowsIn(run.appliedSections)) run.appliedRows.add(row)
    resumeRevision.value++
    if (run.appliedSections.title) void rereadTitles()
  }

  /** Reloads the titles of the resumes, which other pages show too. */
  const rereadTitles = () => resumesQuery.refresh().catch(() => {})

  /** Returns the current texts of these sections on HH, or null if they can't be loaded. */
  async function readHh(run: RoastRun, sections: ResumeSections): Promise<ResumeSections | null> {
    const keys = SECTION_KEYS.filter((key) => sections[key])
    const answer = await api.rewritePreviewPrevious(keys, run.resumeUrl).catch(() => null)
    return (answer?.ok && answer.previous) || null
  }

  /**
   * After an apply without an answer, checks whether HH has the edits, and returns the result if so. Applying them
   * again would make it impossible to undo them.
   */
  async function findApplied(run: RoastRun, sections: ResumeSections): Promise<RewriteResult | null> {
    const now = await readHh(run, sections)
    if (!now || Object.keys(changesOf(sections, now)).length > 0) return null
    const status = await api.resumeUndoStatus().catch(() => null)
    return { ok: true, can_undo: status?.can_undo ?? false, snapshot_id: status?.snapshot_id }
  }

  /**
   * Checks whether the applied edits are still on HH. The user may have changed the resume there or undone the edits in
   * the history.
   */
  async function compareWithHh(): Promise<void> {
    const { run } = page
    if (!run || run.writing || page.topView !== 'roast') return
    const applied = run.appliedSections
    if (!applied) {
      await plan.fetchPrevious(run)
      return
    }
    const keys = SECTION_KEYS.filter((key) => applied[key])
    const old: ResumeSections = Object.fromEntries(keys.map((key) => [key, run.previous?.[key]]))
    if (Object.values(old).some((value) => !value)) return
    const now = await readHh(run, applied)
    if (!now || run.appliedSections !== applied || run.writing) return
    if (Object.keys(changesOf(old, now)).length > 0) return
    forgetResult(run)
  }
  watch(() => [page.run, page.run?.resumeUrl, page.topView], compareWithHh)
  watch(resumeRollbacks, () => {
    if (page.run) forgetResult(page.run)
  })

  async function undoLast(): Promise<void> {
    const run = freeRun()
    const result = run?.applyResult
    if (!run || !result?.can_undo) return
    const { previous, appliedSections } = run
    run.writing = 'undo'
    run.error = ''
    await whileUnderWay(run, async () => {
      // The request doesn't name the resume, and another account may have a snapshot with this id.
      const problem = await requireHhAccount(run.scope?.accountId).then(() => '', formatRoastError)
      if (problem) run.error = problem
      else await sendUndo(run, result, { previous, appliedSections })
      run.writing = null
    })
  }

  async function sendUndo(
    run: RoastRun,
    result: RewriteResult,
    { previous, appliedSections }: Pick<RoastRun, 'previous' | 'appliedSections'>,
  ): Promise<void> {
    try {
      const { ok, error } = await api.resumeUndo(result.snapshot_id)
      if (ok) {
        if (appliedSections?.title) void rereadTitles()
        // Compare with the texts from before the apply again. `previous` has changed if the user went on editing
        // during the undo.
        run.previous = previous
        run.appliedSections = null
        run.undoDone = true
        resumeRevision.value++
        result.can_undo = false
      } else if (error) run.error = t(error)
    } catch (failure) {
      await explainFailedUndo(run, result, failure)
    }
  }

  async function explainFailedUndo(run: RoastRun, result: RewriteResult, failure: unknown): Promise<void> {
    const body = failure instanceof ApiError && isRecord(failure.body) ? failure.body : {}
    const said = typeof body.message === 'string' && body.message ? t(body.message) : ''
    switch (apiErrorCode(failure)) {
      case 'snapshot_mismatch':
        run.error = said || t('Это изменение уже откачено — проверь резюме на HH.')
        forgetResult(run)
        return
      case 'undo_in_progress':
        run.error = said || t('Откат уже выполняется — дождись результата.')
        return
    }
    run.error = formatRoastError(failure, t('Ошибка отката'))
    if (isAnswerLost(failure)) await reconcileUndoAfterFailure(run, result)
  }

  /** After an undo without an answer, finds out whether it has succeeded. */
  async function reconcileUndoAfterFailure(run: RoastRun, result: RewriteResult): Promise<void> {
    const status = await api.resumeUndoStatus().catch(() => null)
    if (!status) {
      result.can_undo = false
      return
    }
    if (status.can_undo && result.snapshot_id && status.snapshot_id === result.snapshot_id) return
    run.error = t('Связь оборвалась, но откат, похоже, прошёл — проверь резюме на HH.')
    forgetResult(run)
  }

  /** Removes the result of the last apply, because its edits are no longer on HH. */
  function forgetResult(run: RoastRun): void {
    run.applyResult = run.appliedSections = null
    saveRun(run)
    void plan.fetchPrevious(run)
  }

  return reactive({ alreadyApplied, applyBlocked, applySelected, undoLast })
}
