import { shallowRef } from 'vue'
import type { SidecarTask } from '@/lib/SidecarClient'

/**
 * The kind of the task that the user has just opened from the drawer. The list on its page unfolds, and then sets this
 * to null.
 */
export const openedKind = shallowRef<SidecarTask['kind'] | null>(null)
