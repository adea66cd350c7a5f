import { computed, reactive } from 'vue'
import { api, type ResumeSections } from '@shared/api'
import { t } from '@shared/i18n'
import { isAnalysisScopeActive, type ReplacedPlans } from '@shared/lib/resumeAnalysisStorage'
import { plainCopy } from '@shared/utils/plainCopy'
import { changesOf, countSections, proposedJobs, type RowKey, SECTION_KEYS, skillsIn } from './planChanges'
import { formatRoastError, previewErrorText } from './roastErrors'
import {
  compareWithApplied,
  hasPreviewSource,
  type RoastRun,
  saveRun,
  selectionOf,
  showPlan,
  ticksOf,
  whileUnderWay,
} from './roastRun'
import type { RoastState } from './roastState'

/** Sections for which the user can ask the AI for another version. */
type PlannedAnew = keyof ReplacedPlans

/**
 * The edits that the AI proposes for a resume after a review. The user can change them, tick the ones to apply, and ask
 * for other versions.
 */
export function useRoastPlan(page: RoastState, canReadHh: () => boolean) {
  const effectiveProposed = computed(() =>
    page.run?.proposed ? changesOf(page.run.proposed, page.run.previous) : null,
  )

  /** Asks the AI for the edits. Don't call it while such a request is on its way. */
  async function requestPreview(run = page.run): Promise<void> {
    if (!run || run.isLoadingProposed || !isAnalysisScopeActive(run.scope)) return
    if (!hasPreviewSource(run)) {
      run.proposedError = t('Для подготовки правок выбери документ и запусти новый разбор.')
      return
    }
    run.proposedError = ''
    run.isLoadingProposed = true
    saveRun(run)
    await whileUnderWay(run, async () => {
      const { previewSourceText, modelId, resumeUrl, requiredSections } = run
      try {
        const plan = await api.rewritePreview(previewSourceText, modelId, resumeUrl, requiredSections)
        if (plan.ok) {
          // `plan.previous` are the old texts of the resume. Ignore them if the user had not chosen one, because then
          // the server takes any, or if they have chosen another one meanwhile.
          run.previous = (resumeUrl && resumeUrl === run.resumeUrl && plan.previous) || null
          run.aiComments = plan.comments ?? ''
          showPlan(run, plan.proposed ?? {})
        } else {
          run.proposedError = previewErrorText(plan.error, t('Не удалось получить план изменений'))
        }
      } catch (failure) {
        run.proposedError = formatRoastError(failure, t('Ошибка генерации плана'))
      }
      run.isLoadingProposed = false
    })
    await fetchPrevious(run)
  }

  /** Loads the current texts on HH for the sections that have proposals. */
  async function fetchPrevious(run: RoastRun): Promise<void> {
    const keys = SECTION_KEYS.filter((key) => run.proposed?.[key])
    if (keys.length === 0 || !run.resumeUrl || !canReadHh() || !isAnalysisScopeActive(run.scope)) return
    const { resumeUrl, appliedSections } = run
    await whileUnderWay(run, async () => {
      const answer = await api.rewritePreviewPrevious(keys, resumeUrl).catch(() => null)
      // The answer is out of date: the user has chosen another resume or is changing this one.
      if (resumeUrl !== run.resumeUrl || appliedSections !== run.appliedSections || run.writing) return
      // If the request failed, keep the old texts.
      if (answer?.ok && answer.previous) run.previous = { ...run.previous, ...answer.previous }
    })
  }

  async function regenerateSection(section: PlannedAnew): Promise<void> {
    const { run } = page
    if (!run || run.regeneratingSection || run.isLoadingProposed || run.writing) return
    if (!isAnalysisScopeActive(run.scope) || !hasPreviewSource(run)) return
    run.regeneratingSection = section
    const request = ++run.regenerations
    run.regenerationError = run.error = ''
    const asked = plainCopy({ proposed: run.proposed ?? {}, skillsDraft: run.skillsDraft })
    await whileUnderWay(run, async () => {
      const { previewSourceText, modelId, resumeUrl } = run
      try {
        const { ok, proposed, comments, error } = await api.rewritePreview(
          previewSourceText,
          modelId,
          resumeUrl,
          [section],
        )
        if (request !== run.regenerations) return
        if (ok && proposed?.[section]) {
          // Remember only the text from before the first new version. That is the one to which the user can return.
          if (!canRestore(run, section)) {
            run.replaced[section] = { proposed: run.proposed, ticks: ticksOf(run) }
          }
          if (section === 'skills') takeSkills(run, proposed, asked.skillsDraft)
          else takeExperience(run, proposed, asked.proposed)
          forgetApplied(run)
          run.aiComments = comments || run.aiComments
        } else {
          run.regenerationError = previewErrorText(
            error,
            t('AI не подготовил этот раздел. Попробуй ещё раз.'),
          )
        }
      } catch (failure) {
        if (request !== run.regenerations) return
        run.regenerationError = formatRoastError(failure, t('Не удалось пересоздать раздел'))
      }
      run.regeneratingSection = null
    })
    if (request === run.regenerations) await fetchPrevious(run)
  }

  /** Stops waiting for a new version of a section. Its text stays, and the edits can be applied again. */
  function giveUpRegeneration(): void {
    const { run } = page
    if (!run) return
    run.regenerations++
    run.regeneratingSection = null
  }

  /** Whether the user can return to the text from before the AI wrote a new version. */
  function canRestore({ replaced, proposed }: RoastRun, section: PlannedAnew): boolean {
    const [before, now] = [replaced[section]?.proposed?.[section], proposed?.[section]]
    return section in replaced && JSON.stringify(before) !== JSON.stringify(now)
  }

  /** Returns to the text from before the AI wrote a new version. */
  function restoreSection(section: PlannedAnew): void {
    const { run } = page
    const before = run?.replaced[section]
    if (!run || !before) return
    run.proposed = { ...run.proposed, [section]: before.proposed?.[section] }
    if (section === 'experience') run.checked.experienceIdx = new Set(before.ticks.experienceIdx)
    else {
      run.skillsDraft = before.proposed?.skills?.join(', ') ?? ''
      run.checked.skills = before.ticks.skills
    }
    delete run.replaced[section]
    forgetApplied(run)
    saveRun(run)
  }

  const keptEdits = () => t('Пока AI писал, ты изменил этот раздел. Твой текст остался.')

  function takeSkills(run: RoastRun, { skills }: ResumeSections, asked: string): void {
    if (run.skillsDraft !== asked) {
      run.regenerationError = keptEdits()
      return
    }
    run.proposed = { ...run.proposed, skills: skills ?? [] }
    run.skillsDraft = skills?.join(', ') ?? ''
    run.checked.skills = true
  }

  /** Takes over the new texts of the jobs, except for jobs that the user has edited during the request. */
  function takeExperience(run: RoastRun, { experience }: ResumeSections, asked: ResumeSections): void {
    const now = run.proposed?.experience ?? []
    const isEdited = (index: number) => now[index]?.description !== asked.experience?.[index]?.description
    const jobs = Array.from({ length: Math.max(now.length, experience?.length ?? 0) }, (_, index) =>
      isEdited(index) ? (now[index] ?? null) : (experience?.[index] ?? null),
    )
    if (now.some((_, index) => isEdited(index))) run.regenerationError = keptEdits()
    run.proposed = { ...run.proposed, experience: jobs }
    run.checked.experienceIdx = new Set(proposedJobs(run.proposed))
  }

  /** Removes the result of the last apply, because the texts on the page have changed since. */
  function forgetApplied(run: RoastRun): void {
    compareWithApplied(run)
    run.applyResult = null
    run.undoDone = false
  }

  function edit(change: ResumeSections): void {
    const { run } = page
    if (!run?.proposed) return
    run.proposed = { ...run.proposed, ...change }
    run.hasOwnEdits = true
    if (change.skills) delete run.replaced.skills
    if (change.experience) delete run.replaced.experience
    forgetApplied(run)
    // Save after each key press: nothing can be stored after the session has expired, which can happen at any time.
    saveRun(run)
  }

  const editTextSection = (key: 'title' | 'about', text: string) => edit({ [key]: text })

  function editSkills(text: string): void {
    if (!page.run?.proposed) return
    page.run.skillsDraft = text
    edit({ skills: skillsIn(text) })
  }

  function editExperience(index: number, description: string): void {
    const jobs = page.run?.proposed?.experience
    if (jobs) edit({ experience: jobs.with(index, { description }) })
  }

  function toggle(key: RowKey, on: boolean): void {
    const { run } = page
    if (!run) return
    if (typeof key === 'string') run.checked[key] = on
    else if (on) run.checked.experienceIdx.add(key)
    else run.checked.experienceIdx.delete(key)
    saveRun(run)
  }

  function showOld(row: string, open: boolean): void {
    if (page.run) page.run.expandedPrev[row] = open
  }

  /** Selects the resume that gets the edits, if the reviewed text isn't a resume on HH. */
  function chooseTarget(url: string | null): void {
    const { run } = page
    if (!run) return
    run.resumeUrl = url
    forgetApplied(run)
    run.previous = null
    run.appliedRows.clear()
    saveRun(run)
  }

  return reactive({
    effectiveProposed,
    selectedCount: computed(() => (page.run ? countSections(selectionOf(page.run)) : 0)),
    requestPreview,
    fetchPrevious,
    regenerateSection,
    giveUpRegeneration,
    canRestore,
    restoreSection,
    editTextSection,
    editSkills,
    editExperience,
    toggle,
    showOld,
    chooseTarget,
  })
}

export type RoastPlan = ReturnType<typeof useRoastPlan>
