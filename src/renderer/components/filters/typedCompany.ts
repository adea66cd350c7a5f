import { ref } from 'vue'
import { onUserGone } from '@shared/lib/keptDrafts'

/** A company's name in the field of the blacklist, until it is added. It outlives the page and an expired session. */
export const typedCompany = ref('')
onUserGone(() => (typedCompany.value = ''))
