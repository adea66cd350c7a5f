import { shallowRef } from 'vue'
import type { LinkedInSchedule } from '@/lib/SidecarClient'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'

export interface ScheduleDraft extends Pick<LinkedInSchedule, 'enabled' | 'time' | 'days'> {
  /** The launch form's search replaces the stored one. */
  takesForm: boolean
}

/**
 * Unsaved edits of the LinkedIn schedule. They are kept when the user leaves the page, until they are saved or the
 * user signs out. Replace the object to change it.
 */
export const scheduleDraft = shallowRef<ScheduleDraft | null>(null)

warnBeforeDraftLoss(() => scheduleDraft.value !== null)
