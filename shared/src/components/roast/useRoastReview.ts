import { onScopeDispose, reactive, readonly, ref } from 'vue'
import { api, MAX_UPLOAD_BYTES, PAYLOAD_TOO_LARGE_MESSAGE } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import {
  clearAnalysis,
  isAnalysisScopeActive,
  saveAnalysis,
  saveAnalysisThrottled,
  updateAnalysis,
} from '@shared/lib/resumeAnalysisStorage'
import { readReviewStream, type ReviewEvent } from './readReviewStream'
import { hasPromptChanged, roastDrafts } from './roastDrafts'
import { formatRoastError, roastErrorText } from './roastErrors'
import {
  createRun,
  hasPreviewSource,
  isLongEnough,
  recordOf,
  type RoastRun,
  saveRun,
  type SourceKind,
} from './roastRun'
import type { RoastState } from './roastState'
import type { RoastPlan } from './useRoastPlan'
import type { RoastPrompt } from './useRoastPrompt'
import type { RoastAccount } from './useRoastRestore'

interface Source {
  kind: SourceKind
  /** The text to review. Not set for a resume on HH. */
  text?: string | null
  file?: File
}

/** Asks the AI to review a resume, and shows the review while it is being written. */
export function useRoastReview(
  page: RoastState,
  { account, prompt, plan }: { account: RoastAccount; prompt: RoastPrompt; plan: RoastPlan },
  isRestoring: () => boolean,
) {
  const latest = useLatest()
  const toast = useToast()
  /** True from the click that starts a review to its end. */
  const isStreaming = ref(false)
  /** The previous review. It is shown again if the new one fails before any text has arrived. */
  let kept: RoastRun | null = null
  let request: AbortController | undefined

  function tell(error: string): void {
    if (page.run) page.run.error = error
    else page.error = error
  }

  async function runAnalysis(source: Source, isRetry = false): Promise<void> {
    if (isStreaming.value || isRestoring()) return
    tell('')
    const isCurrent = latest.begin()
    isStreaming.value = true
    const problem = await whatIsMissing(source.kind)
    if (!isCurrent()) return
    if (problem) tell(problem)
    else await review(startRun(source, isRetry), source.file, isRetry, isCurrent)
    if (isCurrent()) isStreaming.value = false
  }

  /**
   * Loads the account and saves the prompt if necessary. For a resume on HH, it also makes sure that its account is
   * still the active one. Returns an error message if that failed; then no review can start.
   */
  async function whatIsMissing(kind: SourceKind): Promise<string> {
    if (!isAnalysisScopeActive(page.scope)) await account.identify()
    if (!isAnalysisScopeActive(page.scope)) {
      return t('Не удалось подтвердить аккаунт. Проверь соединение и попробуй ещё раз.')
    }
    if (hasPromptChanged() && !(await prompt.persistCustomPrompt())) {
      return t(
        'Не удалось сохранить свой промпт — прожарка не запущена. Проверь соединение и попробуй ещё раз.',
      )
    }
    if (kind !== 'resume') return ''
    return requireHhAccount(page.scope.accountId).then(() => '', formatRoastError)
  }

  function startRun({ kind, text = null }: Source, isRetry: boolean): RoastRun {
    const before = page.run
    const run = createRun(page.scope, {
      sourceKind: kind,
      previewSourceText: text,
      resumeUrl: page.selectedResume,
      requiredSections: [...page.requiredSections],
      modelId: page.selectedModel,
      preset: page.selectedPreset,
    })
    if (isRetry && before) {
      const { experienceIdx, ...ticks } = before.checked
      run.checked = { ...ticks, experienceIdx: new Set(experienceIdx) }
      run.expandedPrev = { ...before.expandedPrev }
    }
    run.isWriting = true
    kept = before?.roastText ? before : null
    if (!kept) saveAnalysis(run.scope, recordOf(run))
    page.error = ''
    page.brokenOff = null
    page.run = run
    page.activeTab = 'review'
    return run
  }

  async function review(
    run: RoastRun,
    file: File | undefined,
    isRetry: boolean,
    isCurrent: () => boolean,
  ): Promise<void> {
    const { previewSourceText: text, modelId, preset, resumeUrl } = run
    request = new AbortController()
    const { signal } = request
    try {
      const answer = file
        ? await api.roastUploadPdf(file, modelId, preset, null, signal)
        : await api.roastResume(text, modelId, preset, isRetry, resumeUrl, null, signal)
      const end = await readReviewStream(answer, (event) => {
        if (isCurrent()) take(run, event)
      })
      if (!isCurrent()) return
      if (typeof end === 'object') giveUp(run, roastErrorText(end.error))
      else if (!run.roastText) {
        giveUp(
          run,
          end === 'complete'
            ? t('Разбор не содержит ответа. Попробуй ещё раз.')
            : t('Разбор прервался. Попробуй ещё раз.'),
        )
      } else if (end === 'complete') finish(run)
      else interrupt(run)
    } catch (failure) {
      if (!isCurrent()) return
      const error = formatRoastError(failure, t('Ошибка загрузки'))
      if (run.roastText) interrupt(run, error)
      else giveUp(run, error)
    }
  }

  function take(run: RoastRun, { text, source }: ReviewEvent): void {
    if (run.sourceKind === 'pdf' && source?.kind === 'pdf' && typeof source.text === 'string') {
      run.previewSourceText = source.text
    }
    if (typeof text !== 'string' || !text.trim()) return
    run.roastText = text
    if (run.sourceKind === 'text') roastDrafts.reviewedText = run.previewSourceText ?? ''
    if (kept) saveAnalysis(run.scope, recordOf(run))
    else saveAnalysisThrottled(run.scope, recordOf(run))
    kept = null
  }

  function finish(run: RoastRun): void {
    run.isWriting = false
    run.status = 'complete'
    saveRun(run)
    toast.success(t('Прожарка готова'))
    void plan.requestPreview(run)
  }

  /** Ends an incomplete review. The text that has arrived is kept. */
  function interrupt(run: RoastRun, error = ''): void {
    run.isWriting = false
    run.wasStreamingInterrupted = true
    run.error = error
    saveRun(run)
  }

  /** Gives up a new review. The page shows the previous one again, or the form. */
  function giveUp(run: RoastRun, error: string): void {
    if (run.roastText) page.brokenOff = run
    else updateAnalysis(run.scope, run.runId, { isRefused: true })
    page.run = kept
    kept = null
    tell(error)
  }

  /** Shows the text that had arrived before the error. */
  function showBrokenOff(): void {
    const { brokenOff, error } = page
    if (!brokenOff) return
    forget()
    interrupt(brokenOff, error)
    page.run = brokenOff
  }

  const analyzeResume = () => runAnalysis({ kind: 'resume' })

  /** Starts another review of the same resume, file or text. */
  function analyzeAgain(isRetry = false): Promise<void> | void {
    const { run } = page
    if (!run?.sourceKind || !hasPreviewSource(run)) return restart()
    return runAnalysis({ kind: run.sourceKind, text: run.previewSourceText }, isRetry)
  }

  async function roastFromText(): Promise<void> {
    const text = roastDrafts.resumeText
    if (!isLongEnough(text) || isStreaming.value) return
    await runAnalysis({ kind: 'text', text })
  }

  function onFileSelected(event: Event): void {
    const input = event.target as HTMLInputElement
    const file = input.files?.[0]
    // Without this, choosing the same file again would cause no `change` event.
    input.value = ''
    if (!file) return
    if (file.type !== 'application/pdf' && !/\.pdf$/i.test(file.name)) {
      page.error = t('Нужен файл PDF. Сохрани резюме в PDF и загрузи снова.')
    } else if (file.size > MAX_UPLOAD_BYTES) page.error = t(PAYLOAD_TOO_LARGE_MESSAGE)
    else void runAnalysis({ kind: 'pdf', file })
  }

  /** Deletes the review and shows the form. */
  function restart(): void {
    clearAnalysis(page.scope)
    page.showManualInput = false
    forget()
  }

  /** Removes the review from the page. If it is still being written, the rest is ignored. */
  function forget(): void {
    latest.cancel()
    isStreaming.value = false
    kept = null
    page.run = null
    page.error = ''
    page.brokenOff = null
    page.activeTab = 'review'
  }

  onScopeDispose(() => {
    // While a review is being written, it is stored only now and then. Store the latest text.
    if (page.run?.isWriting) saveRun(page.run)
    request?.abort()
  })

  return reactive({
    isStreaming: readonly(isStreaming),
    analyzeResume,
    analyzeAgain,
    roastFromText,
    onFileSelected,
    showBrokenOff,
    restart,
    forget,
  })
}

export type RoastReview = ReturnType<typeof useRoastReview>
