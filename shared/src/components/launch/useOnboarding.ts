import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { api, type OnboardingState } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import type { LaunchAccount } from './useLaunchAccount'

const KEY = 'yvo_onb_checklist'

/**
 * The checklist for new users on the launch page. It appears for users who have not sent any applications, and stays
 * until they close it. Everybody else never sees it.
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

  // A user who has sent applications isn't new, even if they later switch to an HH account without any.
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

  // Ask the server again when a step may have been completed.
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
