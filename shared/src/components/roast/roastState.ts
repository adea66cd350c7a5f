import { reactive } from 'vue'
import type { ResumeSectionKey, RoastPreset } from '@shared/api'
import type { AnalysisScope } from '@shared/lib/resumeAnalysisStorage'
import { roastDrafts } from './roastDrafts'
import type { RoastRun } from './roastRun'

/** Shown until the server's own list has loaded. */
const PRESETS: readonly RoastPreset[] = [
  { id: 'it', label: 'IT и разработка' },
  { id: 'marketing', label: 'Маркетинг и продажи' },
  { id: 'finance', label: 'Финансы и бухгалтерия' },
  { id: 'design', label: 'Дизайн' },
  { id: 'management', label: 'Менеджмент и PM' },
  { id: 'universal', label: 'Универсальный' },
]

/** The state that all parts of the review page share. */
export function createRoastState() {
  return reactive({
    topView: 'roast',
    activeTab: 'review',
    scope: null as AnalysisScope | null,
    /** The review that is shown. Null while the user chooses what to review. */
    run: null as RoastRun | null,
    /** Why there is no review. Errors about an existing review are kept in `run.error`. */
    error: '',
    /** The incomplete review that this error has interrupted. The user can choose to see it. */
    brokenOff: null as RoastRun | null,

    selectedResume: null as string | null,
    selectedModel: null as string | null,
    presets: PRESETS,
    selectedPreset: 'it',
    /** Sections for which the AI must propose edits even if it finds them good. */
    requiredSections: [] as ResumeSectionKey[],

    /** The field for the user's own prompt is visible. */
    showSettings: false,
    /** The field into which the user can paste a resume is visible. */
    showManualInput: roastDrafts.resumeText !== '',
  })
}

export type RoastState = ReturnType<typeof createRoastState>
