import { onScopeDispose, readonly, ref } from 'vue'

/** The present, renewed every minute: what ends by itself then leaves the screen without a request. */
export function useMinuteClock() {
  const now = ref(Date.now())
  const timer = setInterval(() => (now.value = Date.now()), 60_000)
  onScopeDispose(() => clearInterval(timer))
  return readonly(now)
}
