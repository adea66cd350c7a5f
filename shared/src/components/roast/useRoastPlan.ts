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

/** Sections that the AI can write once more by themselves. */
type PlannedAnew = keyof ReplacedPlans

/** The edits that an AI proposes after a review. The user changes them, ticks some, and can ask for others. */
export function useRoastPlan(page: RoastState, canReadHh: () => boolean) {
  const effectiveProposed = computed(() =>
    page.run?.proposed ? changesOf(page.run.proposed, page.run.previous) : null,
  )

  /** Asks for the proposals. The caller makes sure that no such request is under way. */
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
          // Without a chosen resume, the server compares with any of them. Meanwhile the user may have chosen another.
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

  /** Reads what HH has now in the sections for which there are proposals. */
  async function fetchPrevious(run: RoastRun): Promise<void> {
    const keys = SECTION_KEYS.filter((key) => run.proposed?.[key])
    if (keys.length === 0 || !run.resumeUrl || !canReadHh() || !isAnalysisScopeActive(run.scope)) return
    const { resumeUrl, appliedSections } = run
    await whileUnderWay(run, async () => {
      const answer = await api.rewritePreviewPrevious(keys, resumeUrl).catch(() => null)
      // The user has chosen another resume, or is changing this one.
      if (resumeUrl !== run.resumeUrl || appliedSections !== run.appliedSections || run.writing) return
      // Without an answer the page keeps what it had.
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
          // Of several versions, the first one is the user's.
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

  /** The section keeps its text, and the edits can be applied again. */
  function giveUpRegeneration(): void {
    const { run } = page
    if (!run) return
    run.regenerations++
    run.regeneratingSection = null
  }

  /** Whether a section had another text before the AI wrote it anew. */
  function canRestore({ replaced, proposed }: RoastRun, section: PlannedAnew): boolean {
    const [before, now] = [replaced[section]?.proposed?.[section], proposed?.[section]]
    return section in replaced && JSON.stringify(before) !== JSON.stringify(now)
  }

  /** Brings back the section that the AI has written anew. */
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

  /** Jobs that were edited since the AI was asked keep their text. */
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

  /** What was applied is no longer what the page shows. */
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
    // At each key: the session may expire at any time, after which nothing is stored any more.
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

  /** Names the resume that gets the edits, for a review of some other text. */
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
