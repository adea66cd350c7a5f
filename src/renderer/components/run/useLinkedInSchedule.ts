import { computed, reactive, ref, shallowRef } from 'vue'
import type { ApplyParams, LinkedInSchedule, SidecarClient } from '@/lib/SidecarClient'
import { type ScheduleDraft, useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { weekdayLabels } from './launchOptions'
import {
  DEFAULT_SCHEDULE,
  inOrder,
  isScheduleTime,
  readScheduleTimes,
  scheduleFingerprint,
  scheduleSnapshot,
} from './scheduleRules'

/** How long a read waits for a save, which may hang. */
const SAVE_WAIT_MS = 15_000

/** The last save. It may still be running when the user comes back to the page. */
let pendingSave: Promise<unknown> = Promise.resolve()

/**
 * The schedule by which the sidecar starts a weekly LinkedIn run. It has its own copy of the run parameters, which
 * the launch form replaces only on request. A schedule that really sends applications is saved only after the user
 * has confirmed exactly that schedule. Unsaved edits are kept in the run store, so they survive leaving the page.
 */
export function useLinkedInSchedule() {
  const store = useRunStore()
  const toast = useToast()
  const latest = useLatest()

  /** The schedule that the sidecar last confirmed. */
  const saved = shallowRef<LinkedInSchedule>()
  const loading = ref(false)
  const saving = ref(false)
  /** The last read or save failed, so the stored schedule is unknown. */
  const unconfirmed = ref(false)
  const confirmation = ref('')

  const shown = computed<ScheduleDraft>(
    () => store.scheduleDraft ?? { ...(saved.value ?? DEFAULT_SCHEDULE), takesForm: false },
  )
  const field = <Key extends keyof ScheduleDraft>(key: Key) =>
    computed({ get: () => shown.value[key], set: (value) => edit({ [key]: value }) })
  const edited = reactive({ enabled: field('enabled'), time: field('time'), days: field('days') })
  const takesForm = field('takesForm')

  const formParams = computed(() =>
    store.arePlatformFiltersReady('linkedin') ? store.linkedinScheduleParams() : null,
  )
  const savedParams = computed(() => (saved.value?.enabled ? saved.value.params : null))
  const nextParams = computed<ApplyParams | null>(() => {
    if (!edited.enabled) return null
    return (takesForm.value ? null : savedParams.value) ?? formParams.value
  })
  const snapshot = computed(() => scheduleSnapshot(edited, nextParams.value))
  const dirty = computed(
    () => snapshot.value !== (saved.value ? scheduleSnapshot(saved.value, saved.value.params) : ''),
  )
  const formDiffers = computed(
    () =>
      saved.value?.enabled === true &&
      formParams.value !== null &&
      scheduleFingerprint(formParams.value) !== scheduleFingerprint(saved.value.params),
  )
  const sends = computed(() => edited.enabled && nextParams.value?.easy_apply_dry_run !== true)
  const confirmed = computed(() => confirmation.value === snapshot.value)

  const complete = computed(
    () =>
      isScheduleTime(edited.time) &&
      edited.days.length > 0 &&
      Boolean(nextParams.value?.query?.trim()) &&
      store.arePlatformFiltersReady('linkedin'),
  )
  const canSaveLinkedinSchedule = computed(
    () =>
      saved.value !== undefined &&
      !loading.value &&
      !saving.value &&
      !unconfirmed.value &&
      dirty.value &&
      (!edited.enabled || (complete.value && (!sends.value || confirmed.value))),
  )

  function edit(change: Partial<ScheduleDraft>): void {
    const { enabled, time, days, takesForm } = { ...shown.value, ...change }
    // Switching the schedule off and on again brings back the stored search.
    store.scheduleDraft = { enabled, time, days, takesForm: enabled && takesForm }
    if (!saving.value) dropStoredDraft()
  }

  function dropStoredDraft(): void {
    if (!dirty.value) store.scheduleDraft = null
  }

  /** Takes over what the sidecar has stored. Unsaved edits stay, but need a new confirmation. */
  function show(stored: LinkedInSchedule): void {
    saved.value = { ...stored, ...readScheduleTimes(stored) }
    confirmation.value = ''
    dropStoredDraft()
  }

  /** Throws when the sidecar was restarted during the request: the new one may have another schedule. */
  async function ask(call: (client: SidecarClient) => Promise<LinkedInSchedule>): Promise<LinkedInSchedule> {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    const answer = await call(client)
    if (store.getSidecar() !== client) throw new Error('another sidecar')
    return answer
  }

  async function loadLinkedinSchedule(): Promise<void> {
    loading.value = true
    await waitAtMost(SAVE_WAIT_MS, pendingSave)
    const isCurrent = latest.begin()
    unconfirmed.value = false
    try {
      const stored = await ask((client) => client.linkedinSchedule())
      if (isCurrent()) show(stored)
    } catch {
      if (isCurrent()) unconfirmed.value = true
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  function saveLinkedinSchedule(): Promise<boolean> {
    if (!canSaveLinkedinSchedule.value) return Promise.resolve(false)
    const save = sendSnapshot()
    pendingSave = save
    return save
  }

  async function sendSnapshot(): Promise<boolean> {
    const sent = snapshot.value
    const isCurrent = latest.begin()
    saving.value = true
    try {
      const stored = await ask((client) => client.saveLinkedinSchedule(JSON.parse(sent) as LinkedInSchedule))
      if (!Array.isArray(stored.days)) throw new Error('malformed answer')
      // The draft outlives the page, so it changes even when the user has left the page during the save.
      if (snapshot.value === sent) {
        store.scheduleDraft = null
        show(stored)
      } else {
        // The user has edited the schedule during the save: the edits stay and are compared with the new stored
        // version.
        saved.value = { ...stored, days: inOrder(stored.days) }
        dropStoredDraft()
      }
      if (!isCurrent()) return false
      toast.success(
        stored.enabled
          ? t('Расписание сохранено: {p0}, дни {p1}.', {
              p0: stored.time,
              p1: stored.days.map((day) => weekdayLabels()[day]).join(', '),
            })
          : t('Расписание выключено.'),
      )
      return true
    } catch {
      if (!isCurrent()) return false
      unconfirmed.value = true
      toast.error(t('Не удалось подтвердить сохранение. Проверь сохранённое расписание повторно.'))
      return false
    } finally {
      if (isCurrent()) saving.value = false
    }
  }

  /** Confirms this exact schedule. Any later change needs a new confirmation. */
  function confirmSchedule(yes: boolean): void {
    confirmation.value = yes ? snapshot.value : ''
  }

  function toggleScheduleDay(day: number): void {
    const { days } = edited
    edited.days = inOrder(days.includes(day) ? days.filter((other) => other !== day) : [...days, day])
  }

  return reactive({
    edited,
    saved,
    loading,
    saving,
    unconfirmed,
    takesForm,
    formParams,
    nextParams,
    dirty,
    formDiffers,
    sends,
    confirmed,
    canSaveLinkedinSchedule,
    loadLinkedinSchedule,
    saveLinkedinSchedule,
    confirmSchedule,
    toggleScheduleDay,
  })
}
