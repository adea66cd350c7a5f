import { reactive } from 'vue'
import type { ResumeSectionKey, RoastPreset } from '@shared/api'
import type { AnalysisScope } from '@shared/lib/resumeAnalysisStorage'
import { roastDrafts } from './roastDrafts'
import type { RoastRun } from './roastRun'

/** Until the server has sent its own list. */
const PRESETS: readonly RoastPreset[] = [
  { id: 'it', label: 'IT и разработка' },
  { id: 'marketing', label: 'Маркетинг и продажи' },
  { id: 'finance', label: 'Финансы и бухгалтерия' },
  { id: 'design', label: 'Дизайн' },
  { id: 'management', label: 'Менеджмент и PM' },
  { id: 'universal', label: 'Универсальный' },
]

/** What the parts of the review page share. */
export function createRoastState() {
  return reactive({
    topView: 'roast',
    activeTab: 'review',
    scope: null as AnalysisScope | null,
    /** The review on screen; null while the user chooses what to review. */
    run: null as RoastRun | null,
    /** Why there is no review. What concerns a review stands in it. */
    error: '',
    /** The review that this error has ended in the middle. */
    brokenOff: null as RoastRun | null,

    selectedResume: null as string | null,
    selectedModel: null as string | null,
    presets: PRESETS,
    selectedPreset: 'it',
    /** Sections that the proposals must include even when the AI finds them strong. */
    requiredSections: [] as ResumeSectionKey[],

    /** The field for the user's own prompt is open. */
    showSettings: false,
    /** The field for a pasted resume is open. */
    showManualInput: roastDrafts.resumeText !== '',
  })
}

export type RoastState = ReturnType<typeof createRoastState>
