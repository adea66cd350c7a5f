import { computed, reactive, ref, watch } from 'vue'
import { api, type Radar } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { parseRadarsResponse } from './radarRecord'
import { forgetChangesOfGone } from './useRadarForm'

/** The radars of the active HH account, and what the list lets the user do with them. */
export function useRadars() {
  const list = useLoad(
    async () => parseRadarsResponse(await api.getRadars()),
    (failure) => failureText(failure, t('Ошибка загрузки')),
    { perHhAccount: true },
  )
  const error = ref('')
  /** Radars that are being switched, by id, with their new position. */
  const switching = reactive(new Map<number, boolean>())
  const removing = reactive(new Set<number>())

  const radars = computed(() => list.data?.radars ?? [])
  const find = (id: number) => radars.value.find((radar) => radar.id === id)
  const isOn = (radar: Radar) => switching.get(radar.id) ?? Boolean(radar.is_active)

  watch(
    () => list.data,
    (data) => data && forgetChangesOfGone(data),
  )

  // The message of a failed load goes with the next one.
  watch(
    () => list.error,
    (now, before) => {
      if (now || error.value === before) error.value = now
    },
    { flush: 'sync' },
  )

  async function load(): Promise<void> {
    error.value = ''
    await (list.data ? list.refresh({ tellFailure: true }) : list.load())
    error.value = list.error
  }

  function setActive(id: number, active: boolean): void {
    list.update((shown) => ({
      ...shown,
      radars: shown.radars.map((radar) => (radar.id === id ? { ...radar, is_active: active } : radar)),
    }))
  }

  /** One request at a time for each radar: a second one could overtake the first. */
  async function toggle(radar: Radar): Promise<void> {
    const { id } = radar
    if (switching.has(id)) return
    const on = !radar.is_active
    const fallback = t('Не удалось изменить статус')
    switching.set(id, on)
    error.value = ''
    try {
      const answer = await api.updateRadar(id, { is_active: on })
      if (answer.error || answer.ok === false) await showFailure(answer, fallback)
      else setActive(id, on)
    } catch (failure) {
      // Perhaps only the answer was lost.
      const known = await list.refresh()
      // What may be applying must not look as if it were off.
      if (!known && isAnswerLost(failure)) setActive(id, true)
      if (!known || Boolean(find(id)?.is_active) !== on) await showFailure(failure, fallback)
    } finally {
      switching.delete(id)
    }
  }

  async function remove(radar: Radar): Promise<void> {
    const { id } = radar
    if (removing.has(id)) return
    removing.add(id)
    error.value = ''
    try {
      await api.deleteRadar(id)
      list.update((shown) => ({ ...shown, radars: shown.radars.filter((each) => each.id !== id) }))
    } catch (failure) {
      const known = await list.refresh()
      if (!known || find(id) || apiErrorCode(failure)) await showFailure(failure, t('Ошибка удаления'))
    } finally {
      removing.delete(id)
    }
  }

  async function showFailure(failure: unknown, fallback: string): Promise<void> {
    const code = apiErrorCode(failure)
    if (code === 'not_found') {
      await load()
      if (error.value) return
    }
    const gone = { not_found: t('Этого запуска больше нет — список обновлён.') }
    error.value = code ? (operationErrorText(code, gone) ?? fallback) : failureText(failure, fallback)
  }

  return reactive({
    radars,
    otherAccounts: computed(() => list.data?.otherAccounts ?? []),
    loaded: computed(() => list.data !== null),
    /** Of the last load or change. */
    error,
    switching,
    removing,
    isOn,
    load,
    refresh: list.refresh,
    toggle,
    remove,
  })
}
