import { ref, watch } from 'vue'
import { state } from './runChannel'

/** A restart of the sidecar takes less. */
const PATIENCE_MS = 5000

/** True once the sidecar has been out of reach for some seconds: its tasks are no longer shown as running. */
export const sidecarAway = ref(false)

let timer: ReturnType<typeof setTimeout> | undefined
watch(
  () => state.connectionLost,
  (lost) => {
    clearTimeout(timer)
    if (lost) timer = setTimeout(() => (sidecarAway.value = true), PATIENCE_MS)
    else sidecarAway.value = false
  },
  { flush: 'sync' },
)
