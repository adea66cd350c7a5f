import { onScopeDispose, readonly, ref } from 'vue'

/** The current time, updated every minute, so that the end of a pause shows without a request. */
export function useMinuteClock() {
  const now = ref(Date.now())
  const timer = setInterval(() => (now.value = Date.now()), 60_000)
  onScopeDispose(() => clearInterval(timer))
  return readonly(now)
}
