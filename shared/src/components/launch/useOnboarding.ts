import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { api, type OnboardingState } from '@shared/api'
import type { LaunchAccount } from './useLaunchAccount'

const KEY = 'yvo_onb_checklist'

/**
 * Whether the launch page shows the checklist for new users. Whoever starts without applications keeps it until they put
 * it away; everybody else never sees it.
 */
export function useOnboarding(account: LaunchAccount) {
  const stored = ref(localStorage.getItem(KEY))
  const state = shallowRef<OnboardingState | null>(null)
  let asked = false

  const total = computed(() => account.dashboard?.stats?.total ?? 0)
  const shown = computed(
    () =>
      account.dashboard !== null &&
      stored.value !== 'done' &&
      (total.value === 0 || (account.session !== null && stored.value === 'active')),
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
    state.value = await api.getOnboardingState().catch(() => null)
  }

  watch(
    shown,
    (isShown) => {
      if (!isShown) return
      if (total.value === 0 && !stored.value) store('active')
      if (asked) return
      asked = true
      void load()
    },
    { immediate: true },
  )

  return reactive({
    shown,
    hasSession: computed(() => account.session !== null),
    hasApplied: computed(() => state.value?.first_apply ?? total.value > 0),
    nextStep: computed(() => state.value?.next_step),
    dismiss: () => store('done'),
  })
}
