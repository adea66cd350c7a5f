import { ref, watch } from 'vue'
import { state } from './runChannel'

/** Longer than a restart of the sidecar takes. */
const PATIENCE_MS = 5000

/** True when the sidecar has been unreachable for some seconds. Its tasks must not be shown as running then. */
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
