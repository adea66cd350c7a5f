import { computed, onScopeDispose, ref } from 'vue'
import { minutesAndSeconds } from '@shared/utils/minutesAndSeconds'

/** Minutes and seconds that run down to 0:00 and stay there. */
export function useCountdown() {
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  const timeLeft = computed(() => minutesAndSeconds(secondsLeft.value))

  function start(seconds: number) {
    stop()
    // Measured by the clock: a window behind others gets fewer ticks.
    const end = Date.now() + seconds * 1000
    secondsLeft.value = seconds
    timer = setInterval(() => {
      secondsLeft.value = Math.max(0, Math.round((end - Date.now()) / 1000))
    }, 1000)
  }

  function stop() {
    clearInterval(timer)
  }

  onScopeDispose(stop)
  return { timeLeft, start, stop }
}
