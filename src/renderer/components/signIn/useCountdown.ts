import { computed, onScopeDispose, ref } from 'vue'
import { minutesAndSeconds } from '@shared/utils/minutesAndSeconds'

/** A countdown that is shown as minutes and seconds and stops at 0:00. */
export function useCountdown() {
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  const timeLeft = computed(() => minutesAndSeconds(secondsLeft.value))

  function start(seconds: number) {
    stop()
    // Timers slow down in a window in the background, so the clock is read each time.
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
