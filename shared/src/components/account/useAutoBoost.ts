import { computed, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import { api, ApiError } from '@shared/api'
import type { useSettingsForm } from '@shared/composables/useSettingsForm'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { flipTo } from '@shared/lib/flipTo'
import { boostResumes, formatCooldown, lostBoostText } from '@shared/lib/resumeBoost'
import type { useBoostHours } from './useBoostHours'

const CLOCK_MS = 30_000

/** Moving the user's resume up in HH's search: the switch for doing it automatically, and doing it at once. */
export function useAutoBoost(
  form: ReturnType<typeof useSettingsForm>,
  hours: ReturnType<typeof useBoostHours>,
) {
  const now = ref(Date.now())
  const toggling = ref(false)
  const boosting = ref(false)
  const reloading = ref(false)
  const error = ref('')

  watch(
    () => form.boost,
    (status) => {
      now.value = Date.now()
      if (status) hours.take(status.boost_hours)
    },
    { immediate: true },
  )
  watch(
    () => hours.pending,
    (changed) => {
      // The user has gone on.
      if (changed) error.value = ''
    },
  )
  const clock = setInterval(() => (now.value = Date.now()), CLOCK_MS)
  onScopeDispose(() => clearInterval(clock))

  const countdown = computed(() => {
    const available = form.boost?.next_available ?? ''
    return Date.parse(available) > now.value ? formatCooldown(available, now.value) : ''
  })

  /** The request flips the switch, so it isn't sent while the server's state is unknown. */
  async function toggle(): Promise<void> {
    if (toggling.value || form.boostLoadError || !form.boost) return
    const wanted = !form.boost.enabled
    toggling.value = true
    error.value = ''
    try {
      form.changeBoost({ enabled: await flipTo(wanted, api.toggleResumeBoost) })
    } catch (failure) {
      await form.reloadBoost()
      // The request may have arrived although its answer didn't.
      if (form.boostLoadError || form.boost.enabled !== wanted)
        error.value = failureText(failure, t('Не удалось переключить автоподъём. Попробуй ещё раз.'))
    }
    if (!form.boost.enabled) hours.revert()
    toggling.value = false
  }

  async function boostNow(): Promise<void> {
    if (boosting.value) return
    boosting.value = true
    error.value = ''
    let offline = false
    try {
      await boostResumes()
    } catch (failure) {
      error.value =
        lostBoostText(failure) ?? failureText(failure, t('Не удалось выполнить действие. Попробуй ещё раз.'))
      offline = failure instanceof ApiError && failure.offline === true
    }
    // After a failure too: the resume may have been moved up, or HH may have a pause that this page doesn't know of.
    if (!offline) await form.reloadBoost()
    boosting.value = false
  }

  async function reload(): Promise<void> {
    reloading.value = true
    await form.reloadBoost()
    reloading.value = false
  }

  return reactive({
    toggling: readonly(toggling),
    boosting: readonly(boosting),
    reloading: readonly(reloading),
    error: readonly(error),
    countdown,
    toggle,
    boostNow,
    reload,
  })
}
