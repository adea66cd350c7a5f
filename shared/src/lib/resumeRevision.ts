import { ref } from 'vue'

/** Grows whenever edits were written to the user's resume on HH, or taken back. */
export const resumeRevision = ref(0)
