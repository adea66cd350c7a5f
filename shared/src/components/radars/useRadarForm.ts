import { computed, reactive, ref, watch } from 'vue'
import { api, type Envelope, type Radar, type RadarMode, type RadarPayload } from '@shared/api'
import { useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLatest } from '@shared/composables/useLatest'
import { useResumeList } from '@shared/composables/useResumeList'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { resumeId } from '@shared/lib/resumeSelection'
import { withEdits } from '@shared/lib/userEdits'
import { completeFilters, emptyFilters, radarFiltersModel, serializeFilters } from './radarFilters'
import { holdsPayload, mapError, parseRadarsResponse, type RadarDraft, radarPayload } from './radarRecord'
import { isScheduled, toLocal } from './radarSchedule'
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

const workName = (radar: Pick<Radar, 'id'>) => `radar:${radar.id}`

/** Whether the user's session has expired while this radar had unsaved changes. They come back in its form. */
export const hasKeptChanges = (radar: Pick<Radar, 'id'>) => keptDrafts.has(workName(radar))

/**
 * Deletes the kept changes of radars that no longer exist. No form brings them back, but the window would ask about them
 * before it closes.
 */
export function forgetChangesOfGone({ radars, otherAccounts }: ReturnType<typeof parseRadarsResponse>): void {
  const lists = [radars, ...otherAccounts.map((account) => account.radars)]
  // The radars of an account may be left out.
  if (!lists.every((list) => !!list)) return
  const names = new Set(lists.flatMap((list) => list.map(workName)))
  for (const name of keptDrafts.keys()) {
    if (/^radar:\d+$/.test(name) && !names.has(name)) keptDrafts.delete(name)
  }
}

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
  /** Another HH account has become active while the user was filling in a new radar. */
  const hasSwitched = ref(false)
  const asksToSave = ref(false)
  const resumeTouched = ref(false)
  const isShown = useLatest().capture()

  const values = () => ({
    ...draft,
    days: draft.days.toSorted(),
    filters: completeFilters(draft.filters),
    runAfter: runAfter.value,
  })
  const tracker = useDirtyTracker(values)
  tracker.commit()

  const account = useAccountFilters(radar, draft, (filters) =>
    // Filling in a new radar is no change by the user.
    tracker.amend((saved) => ({ ...saved, filters: completeFilters(filters) })),
  )

  /** Days, a time or a mode alone are chosen again with a click: nothing would be lost without them. */
  const hasContent = () =>
    Boolean(draft.query.trim() || draft.name.trim()) ||
    serializeFilters(draft.filters) !== serializeFilters(tracker.saved()?.filters ?? emptyFilters())
  const dirty = computed(() => tracker.dirty.value && (radar !== null || hasContent()))

  const guard = useUnsavedWork({
    // Filters and resumes are those of an HH account.
    name: () => (radar ? workName(radar) : `radar:new:${account.filledFrom}`),
    dirty,
    saving,
    prompt: asksToSave,
    // A query that the user has just brought along from another page isn't replaced.
    ready: () => radar !== null || (account.filledFrom !== undefined && !start.query),
    take: () => ({ ...values(), resumeTouched: resumeTouched.value }),
    saved: tracker.saved,
    bringBack({ runAfter: runs, resumeTouched: touched, ...typed }) {
      Object.assign(draft, typed)
      runAfter.value = runs
      resumeTouched.value = touched
    },
  })

  const resumes = useResumeList({ hhAccount: radar?.hh_session_id })
  void resumes.load()

  /** Chooses a resume for the user until they do: the account's own, or the first. That is no change either. */
  function seedResume(): void {
    const items = resumes.data?.items ?? []
    if (!items.length || resumeTouched.value) return
    const find = (address: string | null) =>
      address ? items.find(({ url }) => resumeId(url) === resumeId(address))?.url : undefined
    const before = draft.resume
    // An open radar keeps a resume that is gone, so that its form can say so.
    const next = radar
      ? (before ?? items[0]?.url ?? null)
      : (find(account.resume) ?? find(before) ?? items[0]?.url ?? null)
    draft.resume = next
    tracker.amend((saved) => (saved.resume === before ? { ...saved, resume: next } : saved))
  }
  watch([() => resumes.data, () => account.resume], seedResume, { flush: 'sync' })

  /** Nobody has chosen a resume yet, and without the list none can be chosen. */
  async function requireResumes(): Promise<void> {
    const isRead = () => resumes.data && resumes.data.problem?.reason !== 'load_failed'
    if (draft.mode !== 'apply' || draft.resume || isRead()) return
    await resumes.refresh()
    if (!isRead())
      throw new Error(t('Не удалось прочитать резюме, поэтому запуск не сохранён. Попробуй ещё раз.'))
  }

  // A new radar would belong to the account that is active now, with its filters and its resume.
  useHhSwitch(() => {
    if (radar) return
    if (dirty.value && !saving.value) hasSwitched.value = true
    resumeTouched.value = false
    draft.resume = null
    tracker.amend((saved) => ({ ...saved, resume: null }))
  })

  const accountNote = computed(() => {
    if (hasSwitched.value)
      return t('Теперь активен другой аккаунт HH, поэтому фильтры и резюме здесь его. Остальное на месте.')
    const owner = radar?.hh_session_id
    return owner && activeHhAccount.value && activeHhAccount.value !== owner
      ? t('Теперь активен другой аккаунт HH. Этот запуск останется в прежнем.')
      : ''
  })

  /** With `leaving`, the user is on the way to something else: the new radar doesn't run at once. */
  async function save(leaving = false): Promise<void> {
    if (saving.value) return
    error.value = ''
    if (!draft.query.trim()) {
      error.value = t('Укажи поисковый запрос, чтобы сохранить изменения')
      return
    }
    saving.value = true
    hasSwitched.value = false
    try {
      if (!radar) await account.requireFilled()
      await requireResumes()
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

  /** An answer to a save was lost: what the server has now may be edits that the user has undone since. */
  let mayHaveEdits = false

  /** Saving the same changes twice does no harm, so a lost answer only costs a second request. */
  const change = (id: number, payload: RadarPayload) =>
    api.updateRadar(id, payload).catch((failure: unknown) => {
      if (!isAnswerLost(failure)) throw failure
      mayHaveEdits = true
      return api.updateRadar(id, payload)
    })

  /** A new radar was sent, and neither the answer nor the list of radars came: it may exist. */
  let unsure: { sent: RadarPayload; before: readonly number[] } | null = null

  /** Returns the radar that `unsure` is about, if the server has it. Rejects when the list can't be read. */
  async function findCreated(): Promise<Radar | undefined> {
    if (!unsure) return undefined
    const { sent, before } = unsure
    const { radars } = parseRadarsResponse(await api.getRadars())
    unsure = null
    return radars.find((each) => !before.includes(each.id) && holdsPayload(each, sent))
  }

  /** Never creates a second radar after a lost answer: it would apply as well. */
  async function create(payload: RadarPayload): Promise<Envelope & { id?: number }> {
    const earlier = await findCreated()
    // The user may have changed the form since.
    if (earlier) return { ...(await change(earlier.id, payload)), id: earlier.id }
    unsure = { sent: payload, before: [...known()] }
    try {
      const answer = await api.addRadar(payload)
      unsure = null
      return answer
    } catch (failure) {
      const created = await findCreated().catch(() => undefined)
      if (!created) throw failure
      return { id: created.id }
    }
  }

  /**
   * The server takes a radar only as a whole. Returns it as it is there now, with the user's edits: the rest may have
   * been changed elsewhere since the form was opened.
   */
  async function withChangesElsewhere({ id }: Radar): Promise<RadarDraft> {
    if (mayHaveEdits) return draft
    const { radars } = parseRadarsResponse(await api.getRadars())
    const present = radars.find((each) => each.id === id)
    // The list has no details of a radar whose HH account isn't active any more.
    if (!present) return draft
    const merged = withEdits(draftOf(present, {}), tracker.saved(), values())
    return { ...merged, resume: merged.resume ?? draft.resume }
  }

  /** Returns the id of a new radar. */
  async function send(): Promise<number | null> {
    const payload = radarPayload(
      radar ? await withChangesElsewhere(radar) : { ...draft, resume: draft.resume ?? account.resume },
    )
    const answer: Envelope & { id?: number } = await (radar ? change(radar.id, payload) : create(payload))
    if (answer.error || answer.ok === false) throw new Error(mapError(answer.error))
    return answer.id ?? null
  }

  return reactive({
    draft,
    runAfter,
    resumes,
    resumeTouched,
    account,
    dirty,
    accountNote,
    saving: computed(() => saving.value),
    error,
    asksToSave,
    save,
    ...guard,
  })
}
