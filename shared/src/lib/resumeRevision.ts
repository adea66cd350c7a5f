import { ref } from 'vue'

/** Grows whenever a review's edits were written to the user's resume on HH, or taken back. */
export const resumeRevision = ref(0)

/** Grows whenever an edit of the resume was rolled back in the history. */
export const resumeRollbacks = ref(0)
