import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { api, type OnboardingState } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import type { LaunchAccount } from './useLaunchAccount'

const KEY = 'yvo_onb_checklist'

/**
 * Whether the launch page shows the checklist for new users. Whoever starts without applications keeps it until they put
 * it away; everybody else never sees it.
 */
export function useOnboarding(account: LaunchAccount) {
  const stored = ref(localStorage.getItem(KEY))
  const state = shallowRef<OnboardingState | null>(null)
  const latest = useLatest()

  const hasSession = computed(() => account.session !== null)
  const total = computed(() => account.dashboard?.stats?.total ?? 0)
  const shown = computed(
    () =>
      account.dashboard !== null &&
      stored.value !== 'done' &&
      (total.value === 0 || (hasSession.value && stored.value === 'active')),
  )

  function store(value: 'active' | 'done') {
    stored.value = value
    localStorage.setItem(KEY, value)
  }

  // Whoever has sent applications is no new user, even after switching to an account without any.
  watch(
    total,
    () => {
      if (total.value > 0 && !stored.value) store('done')
    },
    { immediate: true },
  )

  async function load() {
    const isCurrent = latest.begin()
    const answer = await api.getOnboardingState().catch(() => null)
    if (isCurrent()) state.value = answer
  }

  // A step can be completed while the page is open, the first applications for example.
  watch(
    [shown, hasSession, () => total.value > 0],
    () => {
      if (!shown.value) return
      if (total.value === 0 && !stored.value) store('active')
      void load()
    },
    { immediate: true },
  )

  return reactive({
    shown,
    hasSession,
    hasApplied: computed(() => state.value?.first_apply ?? total.value > 0),
    nextStep: computed(() => state.value?.next_step),
    dismiss: () => store('done'),
  })
}
