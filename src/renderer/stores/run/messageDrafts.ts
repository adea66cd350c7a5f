import { reactive, ref } from 'vue'
import type { NetworkingContact, NetworkingContactPatch } from '@/lib/SidecarClient'
import { warnBeforeSignOut, warnBeforeUnload } from '@shared/lib/unloadWarning'

/**
 * Unsaved texts of the networking page by contact. They outlive the page only when the session expires, until the next
 * sign-in of another user. Replace an entry to change it.
 */
export const messageDrafts = reactive(
  new Map<NetworkingContact['id'], Pick<NetworkingContactPatch, 'note' | 'followup' | 'bump'>>(),
)

/** Whether the networking page shows the texts. It asks about them itself before a sign-out. */
export const messageDraftsShown = ref(false)

warnBeforeUnload(() => messageDrafts.size > 0)
warnBeforeSignOut(() => messageDrafts.size > 0 && !messageDraftsShown.value)
