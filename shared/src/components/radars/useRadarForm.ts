import { computed, reactive, ref, watch } from 'vue'
import { api, type JobBoardResume, type Radar, type RadarMode } from '@shared/api'
import { useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useLatest } from '@shared/composables/useLatest'
import { useUnsavedChangesGuard } from '@shared/composables/useUnsavedChangesGuard'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { resumeId } from '@shared/lib/resumeSelection'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { emptyFilters, radarFiltersModel, serializeFilters } from './radarFilters'
import { holdsPayload, mapError, parseRadarsResponse, type RadarDraft, radarPayload } from './radarRecord'
import { isScheduled, toLocal, weekdaysToString } from './radarSchedule'
import { useAccountFilters } from './useAccountFilters'

/** What a new radar begins with. */
export interface RadarStart {
  query?: string
  mode?: RadarMode
  scheduleEnabled?: boolean
}

export interface RadarSaved {
  /** The id of a new radar. */
  createdId: number | null
  /** The user wants it to run now. */
  runAfter: boolean
}

const DEFAULT_CAP = 20
/** How long a save waits for what a new radar takes over from the account. */
const FILLING_MS = 5000

function draftOf(radar: Radar | null, start: RadarStart): RadarDraft {
  if (!radar) {
    return {
      mode: start.mode ?? 'notify',
      name: '',
      query: start.query ?? '',
      hour: 10,
      minute: 0,
      days: [],
      cap: DEFAULT_CAP,
      resume: null,
      scheduled: start.scheduleEnabled ?? true,
      filters: emptyFilters(),
    }
  }
  return {
    mode: radar.mode,
    name: radar.name ?? '',
    query: radar.query,
    ...toLocal(radar),
    cap: radar.daily_apply_cap || DEFAULT_CAP,
    resume: radar.selected_resume_url ?? null,
    scheduled: isScheduled(radar),
    filters: radarFiltersModel(radar),
  }
}

/**
 * The draft of a saved search, its save, and the question before unsaved changes are lost. `radar` is null for a new
 * one; `known` are the ids of all radars that exist already.
 */
export function useRadarForm(
  radar: Radar | null,
  start: RadarStart,
  known: () => readonly number[],
  onSaved: (saved: RadarSaved) => void,
) {
  const draft = reactive(draftOf(radar, start))
  const runAfter = ref(false)
  const saving = ref(false)
  const error = ref('')
  const asksToSave = ref(false)
  const isShown = useLatest().capture()

  const tracker = useDirtyTracker(() => ({
    ...draft,
    days: weekdaysToString(draft.days),
    filters: serializeFilters(draft.filters),
    runAfter: runAfter.value,
  }))
  tracker.commit()
  const guard = useUnsavedChangesGuard(tracker.dirty, saving, asksToSave)

  const account = useAccountFilters(radar, draft, (filters) =>
    // Filling in a new radar is no change by the user.
    tracker.amend((saved) => ({ ...saved, filters: serializeFilters(filters) })),
  )

  const resumes = ref<JobBoardResume[]>([])
  const resumeTouched = ref(false)
  const filling = radar ? Promise.resolve() : account.fill()
  void readResumes()

  async function readResumes(): Promise<void> {
    const answer = await api.getResumes(radar?.hh_session_id).catch(() => null)
    if (isShown()) resumes.value = (answer?.ok && answer.items) || []
  }

  /** Chooses a resume for the user until they do: the account's own, or the first. That is no change either. */
  function seedResume(): void {
    if (!resumes.value.length || resumeTouched.value) return
    const chosen = account.resume
    const own =
      !radar && chosen ? resumes.value.find(({ url }) => resumeId(url) === resumeId(chosen)) : undefined
    const before = draft.resume
    const next = own?.url ?? before ?? resumes.value[0]?.url ?? null
    draft.resume = next
    tracker.amend((saved) => (saved.resume === before ? { ...saved, resume: next } : saved))
  }
  watch([resumes, () => account.resume], seedResume, { flush: 'sync' })

  /** With `leaving`, the user is on the way to something else: the new radar doesn't run at once. */
  async function save(leaving = false): Promise<void> {
    if (saving.value) return
    error.value = ''
    if (!draft.query.trim()) {
      error.value = t('Укажи поисковый запрос, чтобы сохранить изменения')
      return
    }
    saving.value = true
    try {
      await waitAtMost(FILLING_MS, filling)
      const createdId = await send()
      if (!isShown()) return
      tracker.commit()
      saving.value = false
      const runs = !leaving && !radar && draft.mode === 'apply' && runAfter.value
      // The user may also have left while the save was under way.
      if (asksToSave.value) guard.resolveLeave(true)
      onSaved({ createdId, runAfter: runs })
    } catch (failure) {
      error.value = failureText(failure, t('Ошибка сохранения'))
    } finally {
      saving.value = false
    }
  }

  /** Returns the id of a new radar. */
  async function send(): Promise<number | null> {
    const payload = radarPayload({ ...draft, resume: draft.resume ?? (radar ? null : account.resume) })
    const before = known()
    let answer: { id?: number; ok?: boolean; error?: string | null }
    try {
      answer = await (radar ? api.updateRadar(radar.id, payload) : api.addRadar(payload))
    } catch (failure) {
      // Perhaps only the answer was lost. A second try would create a second radar, which applies as well.
      const { radars } = parseRadarsResponse(await api.getRadars().catch(() => null))
      const saved = radars.find(
        (each) => (radar ? each.id === radar.id : !before.includes(each.id)) && holdsPayload(each, payload),
      )
      if (!saved) throw failure
      answer = saved
    }
    if (answer.error || answer.ok === false) throw new Error(mapError(answer.error))
    return radar ? null : (answer.id ?? null)
  }

  return reactive({
    draft,
    runAfter,
    resumes,
    resumeTouched,
    account,
    saving: computed(() => saving.value),
    error,
    asksToSave,
    save,
    ...guard,
  })
}
