import { computed, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import {
  type AccountSettings,
  api,
  type ModelSetting,
  type NotificationPrefs,
  type ResumeBoostStatus,
  type SettingsPatch,
  type UserSettings,
} from '@shared/api'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { fixedLetterEmptyError } from '@shared/lib/letterMode'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings, SettingsNotSaved, settingsToSave } from '@shared/lib/saveSettings'
import { settingsQuery } from '@shared/lib/serverQueries'
import { editsOf } from '@shared/lib/userEdits'
import { plainCopy } from '@shared/utils/plainCopy'
import { serializeSettings, useDirtyTracker } from './useDirtyTracker'
import { useFlash } from './useFlash'
import { useHhSwitch } from './useHhSwitch'
import { useLoad } from './useLoad'
import { useRefetchOnReturn } from './useRefetchOnReturn'
import { useToast } from './useToast'
import { useUnsavedWork } from './useUnsavedWork'

const SAVED_MS = 3500
const SHAKE_MS = 450
const SAVE_BAR_CLASS = 'settings-save-active'
/** Texts that are sent as "" instead of null. */
const EMPTY_STRING_FIELDS: ReadonlySet<string> = new Set([
  'display_name',
  'gender',
  'fixed_cover_letter',
  'selected_resume_url',
])

export interface SettingsFormOptions {
  /** The settings that the page edits and saves. */
  fields?: readonly (keyof AccountSettings)[]
  withNotifications?: boolean
  withBoost?: boolean
}

interface SettingsPayload {
  fields: SettingsPatch
  notif?: NotificationPrefs
  /** The user has chosen a letter of their own and not written it: a change, although `fields` don't show it. */
  letterMissing?: boolean
}

/** The server takes both switches at once. The one that the user has left alone may have been changed elsewhere. */
async function saveNotifications(shown: NotificationPrefs, edits: Partial<NotificationPrefs>): Promise<void> {
  const { schedule_complete, new_vacancies } = { ...shown, ...(await api.getNotificationPrefs()), ...edits }
  const prefs = { schedule_complete, new_vacancies }
  await changeOnServer(
    () => api.updateNotificationPrefs(prefs),
    async () => {
      const held = await api.getNotificationPrefs()
      return serializeSettings({ ...held, ...prefs }) === serializeSettings(held)
    },
  )
}

const switchedText = () =>
  t('Теперь активен другой аккаунт HH, поэтому здесь его резюме. Остальные правки на месте.')

/** The form of a settings page: loads the settings, tracks changes, and saves them all with one button. */
export function useSettingsForm({
  fields = [],
  withNotifications = false,
  withBoost = false,
}: SettingsFormOptions) {
  const settings = ref<UserSettings | null>(null)
  const notifPrefs = ref<NotificationPrefs>({ schedule_complete: true, new_vacancies: true })
  const boost = useLoad(
    () => api.getResumeBoostStatus(),
    () => 'failed',
    { onDemand: true },
  )
  // The hours are saved as a whole, so those that were changed elsewhere must not be out of date here.
  if (withBoost) useRefetchOnReturn(() => boost.refresh())
  const saving = ref(false)
  const error = ref('')
  /** The error is that there is no letter. */
  const letterRefused = ref(false)
  const switched = ref(false)
  const saved = useFlash(SAVED_MS, () => dirty.value)
  const saveShake = useFlash(SHAKE_MS)
  const leavePrompt = ref(false)

  const tracker = useDirtyTracker(payload)
  const { dirty } = tracker
  /**
   * Whether leaving would lose something. Whoever has chosen a letter of their own without writing it loses nothing: it
   * can't be saved like this.
   */
  const losable = computed(() => {
    const saved = tracker.saved()
    const now = payload()
    if (!dirty.value || !now?.letterMissing || !saved) return dirty.value
    const { use_cover_letter, fixed_cover_letter } = saved.fields
    const others = { ...now.fields, use_cover_letter, fixed_cover_letter }
    return serializeSettings([others, now.notif]) !== serializeSettings([saved.fields, saved.notif])
  })
  const { resolveLeave } = useUnsavedWork({
    // A chosen resume is one of that HH account.
    name: () => `settings:${fields.join()}:${ownAccount() ?? ''}`,
    dirty,
    losable,
    saving,
    prompt: leavePrompt,
    ready: () => settings.value !== null && !stored.loading,
    take: () => valuesOf(payload()),
    saved: () => valuesOf(tracker.saved()),
    bringBack(values) {
      tracker.markTouched()
      Object.assign(settings.value ?? {}, values.fields)
      if (values.notif) notifPrefs.value = values.notif
    },
  })

  // The error is about values that are no longer there. During a save, the form itself sets it at the end.
  watch(
    () => serializeSettings(payload()),
    () => {
      if (!saving.value) clearError()
    },
    { flush: 'sync' },
  )

  const saveBarActive = computed(() => dirty.value || saving.value || saved.on.value)
  watch(saveBarActive, (active) => document.body.classList.toggle(SAVE_BAR_CLASS, active))
  onScopeDispose(() => document.body.classList.remove(SAVE_BAR_CLASS))

  /** The models that are stored on the server, as far as is known. */
  const storedModels: Partial<Record<ModelSetting, string | null>> = {}
  /** Saves of models that a picker has chosen by itself, at most one for each setting. */
  const modelSaves = new Map<ModelSetting, Promise<void>>()
  let formSave: Promise<void> | undefined

  function payload(): SettingsPayload | null {
    const current = settings.value
    if (!current) return null
    const values = fields.map((name) => [name, current[name] ?? (EMPTY_STRING_FIELDS.has(name) ? '' : null)])
    return {
      fields: Object.fromEntries(values) as SettingsPatch,
      ...(withNotifications && { notif: { ...notifPrefs.value } }),
      ...(letterProblem(current) && { letterMissing: true }),
    }
  }

  /** The values as the form holds them. There, an empty letter is one that the user is about to write. */
  function valuesOf(sent: SettingsPayload | null | undefined) {
    const { fields: values = {}, notif, letterMissing } = sent ?? {}
    const hasNone = values.fixed_cover_letter === '' && !letterMissing
    const shown: Partial<AccountSettings> = { ...values, ...(hasNone && { fixed_cover_letter: null }) }
    return { fields: shown, notif }
  }

  const letterProblem = (current: UserSettings) =>
    fields.includes('fixed_cover_letter') ? fixedLetterEmptyError(current) : null

  const stored = useLoad(
    () =>
      Promise.all([
        settingsQuery.ensure(),
        withNotifications ? api.getNotificationPrefs() : null,
        withBoost ? reloadBoost() : null,
      ]),
    (failure) => failureText(failure, t('Ошибка загрузки')),
    { onAnswer: show },
  )

  function show([answer, prefs]: [UserSettings, NotificationPrefs | null, unknown]): void {
    const own = plainCopy(answer)
    own.cover_letter_language ||= 'ru'
    storedModels.llm_model = own.llm_model ?? null
    storedModels.apply_model = own.apply_model ?? null
    settings.value = own
    if (prefs) notifPrefs.value = prefs
    // The former edits are gone, and may have been another user's: nothing is compared with them.
    tracker.reset()
  }

  const reloadBoost = () => boost.refresh({ tellFailure: true })

  /** Call it for clicks and input events in the form, in the capture phase: before the control changes its value. */
  function markTouched(event?: Event): void {
    const { target } = event ?? {}
    const savesItself = target instanceof Element && target.closest('[data-settings-independent]')
    if (settings.value && !savesItself) tracker.markTouched()
  }

  /** Saves a model that a picker has chosen by itself, so that the next run uses it. */
  async function persistResolvedModel(field: ModelSetting, value: string): Promise<void> {
    const current = settings.value
    if (!current || (storedModels[field] === value && !modelSaves.has(field))) return
    const earlier = Promise.all([modelSaves.get(field) ?? null, formSave ?? null])
    current[field] = value
    setBaseline(field, value)

    const save = saveModel(field, value, earlier, () => modelSaves.get(field) === save)
    modelSaves.set(field, save)
    await save
    if (modelSaves.get(field) !== save) return
    modelSaves.delete(field)
    setBaseline(field, storedModels[field] ?? null)
  }

  async function saveModel(
    field: ModelSetting,
    value: string,
    earlier: Promise<unknown>,
    isLatest: () => boolean,
  ): Promise<void> {
    await earlier
    if (storedModels[field] === value) return
    try {
      await saveSettings({ [field]: value })
      storedModels[field] = value
    } catch (failure) {
      if (!isLatest()) return
      if (!saving.value && settings.value?.[field] === value)
        settings.value[field] = storedModels[field] ?? null
      error.value = failureText(failure, t('Не удалось сохранить выбранную модель'))
    }
  }

  /** What a picker chooses by itself doesn't count as the user's change. */
  function setBaseline(field: keyof AccountSettings, value: string | null): void {
    if (!fields.includes(field)) return
    tracker.amend((saved) => saved && { ...saved, fields: { ...saved.fields, [field]: value } })
  }

  async function save(): Promise<void> {
    if (saving.value) return formSave
    if (!settings.value || !dirty.value) return
    const problem = letterProblem(settings.value)
    if (problem) {
      letterRefused.value = true
      return refuse(problem)
    }
    saving.value = true
    saved.stop()
    clearError()
    switched.value = false
    formSave = saveForm()
    await formSave
    formSave = undefined
  }

  async function saveForm(): Promise<void> {
    try {
      await Promise.all(modelSaves.values())
      // An earlier error about a model no longer matters, because the form sends the model again.
      error.value = ''
      const sent = plainCopy(payload())
      if (!sent) return
      // Another window may have changed the rest. And a stored model that no longer exists would be refused.
      const before = tracker.saved()
      const patch = settingsToSave(before?.fields ?? {}, sent.fields)
      const notifEdits = editsOf<Partial<NotificationPrefs>>(before?.notif ?? {}, sent.notif ?? {})
      const [fieldSave, notifSave] = await Promise.allSettled([
        Object.keys(patch).length > 0 && saveSettings(patch, ownAccount()),
        sent.notif && Object.keys(notifEdits).length > 0 && saveNotifications(sent.notif, notifEdits),
      ])
      commit(sent, fieldSave, notifSave)
      const failed = [fieldSave, notifSave].find((save) => save.status === 'rejected')
      if (failed?.reason instanceof HhAccountChanged) await followAccount()
      else if (failed) refuse(failureText(failed.reason, t('Ошибка сохранения')))
      else if (!dirty.value) saved.start()
    } finally {
      saving.value = false
    }
  }

  /** What the server holds now is no longer unsaved, even if another part of the form is. */
  function commit(
    sent: SettingsPayload,
    fieldSave: PromiseSettledResult<unknown>,
    notifSave: PromiseSettledResult<unknown>,
  ): void {
    const heldFields = (): SettingsPatch => {
      if (fieldSave.status === 'fulfilled') return sent.fields
      return fieldSave.reason instanceof SettingsNotSaved ? fieldSave.reason.heldOf(sent.fields) : {}
    }
    const held = heldFields()
    const heldNotif = (before?: NotificationPrefs) => {
      if (notifSave.status === 'fulfilled') return sent.notif
      // Nobody knows, so both switches stay unsaved.
      return isAnswerLost(notifSave.reason) ? undefined : before
    }
    tracker.amend((before) => ({
      fields: { ...before?.fields, ...held },
      ...(sent.notif && { notif: heldNotif(before?.notif) }),
    }))
    for (const field of ['llm_model', 'apply_model'] as const) {
      if (field in held && held[field] === sent.fields[field]) storedModels[field] = held[field] ?? null
    }
    settingsQuery.invalidate()
  }

  /** The account to which the form's resume belongs. Everything else in the form belongs to the user. */
  const ownAccount = () =>
    fields.includes('selected_resume_url') ? (settings.value?.hh_session_id ?? undefined) : undefined

  /** Another HH account is active: the form shows its resume. What the user has typed stays. */
  async function followAccount(): Promise<void> {
    if (!fields.includes('selected_resume_url') || !settings.value) return
    const now = await settingsQuery.ensure().catch(() => null)
    const current = settings.value
    if (!now || !current || now.hh_session_id === current.hh_session_id) return
    const { hh_session_id, selected_resume_url = null, cover_letter_prompt } = now
    setBaseline('selected_resume_url', selected_resume_url ?? '')
    Object.assign(current, { hh_session_id, selected_resume_url, cover_letter_prompt })
    if (dirty.value) switched.value = true
    else useToast().info(switchedText())
  }
  useHhSwitch(followAccount)

  function clearError(): void {
    error.value = ''
    letterRefused.value = false
  }

  function refuse(text: string): void {
    error.value = text
    saveShake.start()
  }

  async function saveAndLeave(): Promise<void> {
    await save()
    if (!dirty.value) resolveLeave(true)
  }

  return reactive({
    settings,
    notifPrefs,
    boost: computed(() => boost.data),
    boostLoadError: computed(() => boost.error !== ''),
    reloadBoost,
    /** After the server has accepted a change, so that no status from before it shows any more. */
    changeBoost: (change: Partial<ResumeBoostStatus>) => boost.update((status) => ({ ...status, ...change })),
    loading: computed(() => stored.loading),
    loadError: computed(() => stored.error),
    error,
    /** The part of `error` that belongs at the field for the user's own letter. */
    letterError: computed(() => (letterRefused.value ? error.value : '')),
    /** Says that another HH account has become active, until the next save. */
    accountNote: computed(() => (switched.value ? switchedText() : '')),
    saving: readonly(saving),
    saved: saved.on,
    saveShake: saveShake.on,
    dirty,
    saveBarActive,
    leavePrompt: readonly(leavePrompt),
    load: stored.load,
    save,
    saveAndLeave,
    resolveLeave,
    markTouched,
    persistResolvedModel,
    /** For a resume that the picker has chosen by itself. Call it before the form shows the resume. */
    acceptResume: (url: string | null) => setBaseline('selected_resume_url', url ?? ''),
  })
}
