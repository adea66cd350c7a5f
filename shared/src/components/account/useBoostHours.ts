import { computed, onScopeDispose, reactive, readonly, ref } from 'vue'
import { api } from '@shared/api'
import { useUnsavedChangesGuard } from '@shared/composables/useUnsavedChangesGuard'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { localToUtcHourRounded } from '@shared/lib/scheduleTime'

/** Whole UTC hours; null means every four hours. */
type Hours = readonly number[] | null

type BoostMode = 'always' | 'hours'

/** HH moves a resume up once in this time. */
export const MIN_BOOST_GAP_HOURS = 4

/** A click is often followed by another. */
const SAVE_DELAY_MS = 800

const DAY_HOURS = Array.from({ length: 24 }, (_, hour) => hour)

/** Equal for the same hours in another order. */
const keyOf = (hours: Hours) => hours?.toSorted((a, b) => a - b).join() ?? 'always'

/**
 * The hours at which a resume is moved up. They save themselves a moment after the last change. Before the page is
 * left, they are saved at once; the user is asked only if that fails.
 */
export function useBoostHours({ onSaved }: { onSaved: (hours: number[] | null) => void }) {
  const hours = ref<Hours>(null)
  const saved = ref<Hours>(null)
  const gridOpen = ref(false)
  const saving = ref(false)
  const error = ref('')
  const leavePrompt = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let flight: Promise<boolean> | undefined

  const dirty = computed(() => keyOf(hours.value) !== keyOf(saved.value))
  const pending = computed(() => dirty.value || saving.value)

  /** Shows what the server has stored, unless the user is changing it. */
  function take(stored: Hours): void {
    if (pending.value || keyOf(stored) === keyOf(saved.value)) return
    saved.value = stored
    revert()
  }

  function revert(): void {
    clearTimeout(timer)
    hours.value = saved.value
    gridOpen.value = saved.value !== null
    error.value = ''
  }

  function change(next: Hours): void {
    hours.value = next
    error.value = ''
    clearTimeout(timer)
    timer = setTimeout(() => void save(), SAVE_DELAY_MS)
  }

  /** Returns whether the server has the hours that are shown. */
  function save(): Promise<boolean> {
    clearTimeout(timer)
    flight ??= send().finally(() => (flight = undefined))
    return flight
  }

  async function send(): Promise<boolean> {
    const fallback = t('Не удалось сохранить часы автоподъёма.')
    saving.value = dirty.value
    try {
      // The user may change them again while a request runs.
      while (dirty.value) {
        const sent = hours.value && [...hours.value]
        if (sent?.length === 0) throw new Error(t('Выбери хотя бы один час или режим «Всегда».'))
        await changeOnServer(
          () => api.setBoostHours(sent),
          async () => keyOf((await api.getResumeBoostStatus()).boost_hours) === keyOf(sent),
        )
        saved.value = sent
        clearTimeout(timer)
        onSaved(sent)
      }
      // Only now: the message has the button for the retry, which shows that it runs.
      error.value = ''
      return true
    } catch (failure) {
      error.value = failureText(failure, fallback)
      return false
    } finally {
      saving.value = false
    }
  }

  const mode = computed<BoostMode>({
    get: () => (gridOpen.value || hours.value ? 'hours' : 'always'),
    set(next) {
      gridOpen.value = next === 'hours'
      if (next === 'always') change(null)
    },
  })

  /** The same hours by the user's clock. */
  const local = computed<readonly number[]>({
    get: () => DAY_HOURS.filter((hour) => hours.value?.includes(localToUtcHourRounded(hour))),
    set: (chosen) => change(chosen.length ? chosen.map(localToUtcHourRounded) : null),
  })

  const { resolveLeave } = useUnsavedChangesGuard(
    dirty,
    saving,
    leavePrompt,
    async (ask) => (await save()) || ask(),
  )

  async function saveAndLeave(): Promise<void> {
    if (await save()) resolveLeave(true)
  }

  function discardAndLeave(): void {
    revert()
    resolveLeave(true)
  }

  onScopeDispose(() => clearTimeout(timer))

  return reactive({
    mode,
    local,
    isSet: computed(() => hours.value !== null),
    dirty,
    saving: readonly(saving),
    pending,
    error: readonly(error),
    take,
    revert,
    save,
    leavePrompt: readonly(leavePrompt),
    saveAndLeave,
    discardAndLeave,
    stay: () => resolveLeave(false),
  })
}
