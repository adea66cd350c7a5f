/*
 * Backs the settings form of the active HH account. What is shown is computed from the run store's
 * account list, with unsaved input laid over it: names from a map in this module, letters from
 * useLetterDraft. Each save hands store.changeHhAccount a request that returns the changed fields
 * and a check that tells whether an account already holds the wanted value. Switching the account
 * first saves an unsaved letter and name, and stays where it is if either save fails.
 */
import { computed, reactive, ref, shallowReactive, watch } from 'vue'
import { type HhAccount, type HhCoverLetterMode, SidecarRequestError } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { companyKey } from '@shared/components/filters/useCompanyBlacklist'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { onUserGone } from '@shared/lib/keptDrafts'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import { oneLine } from '@shared/utils/oneLine'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { isSameLetter, useLetterDraft } from './useLetterDraft'

/**
 * Missing fields get defaults, so an account with neither field equals { mode: 'server', text: ''
 * }. The form and the check after a save both go through this and therefore agree.
 */
const letterOf = (account: HhAccount): Letter<HhCoverLetterMode> => ({
  mode: account.cover_letter_mode ?? 'server',
  text: account.fixed_cover_letter ?? '',
})

const answersQuestions = (account: HhAccount) => account.answer_employer_questions ?? true

/**
 * Compares by companyKey and ignores order: ['B', 'A'] equals ['A', 'B']. A repeated company
 * counts, and a missing second list equals an empty one.
 */
const isSameList = (one: readonly string[], other: readonly string[] = []) =>
  String(one.map(companyKey).sort()) === String(other.map(companyKey).sort())

/** Typed and not saved. They outlive the page and an expired session. */
const typedLabels = shallowReactive(new Map<HhAccount['id'], string>())
// The map belongs to the module, so leaving the page doesn't empty it. Without this, typed names
// would remain for the next user.
onUserGone(() => typedLabels.clear())
warnBeforeDraftLoss(() => typedLabels.size > 0)

/**
 * Settings that the sidecar stores for each HH account. Each one is saved separately, for the account that was active
 * when its save started. What is typed for an account and not saved is shown again when that account is active.
 */
export function useHhAccountSettings() {
  const store = useRunStore()
  const toast = useToast()

  // A null list becomes an empty one here. Code that has to tell the two apart reads the store, as
  // useLaunch does.
  const accounts = computed(() => store.hhAccounts.list ?? [])
  const active = computed(() => store.hhAccounts.active)

  const storedLetter = computed(() => active.value && letterOf(active.value))
  const letter = useLetterDraft<HhCoverLetterMode>({
    // The id in the key keeps the drafts of different accounts apart. Without an active account
    // the key is undefined, and useLetterDraft ignores edits.
    key: () => active.value && `hh:${active.value.id}`,
    stored: () => storedLetter.value,
    firstMode: 'server',
  })

  const blacklist = computed(() => active.value?.blacklisted_companies ?? [])
  const blacklistSaving = ref(false)

  const label = computed({
    // An emptied field is typed input too. `??` keeps it, where `||` would bring the stored name
    // back while the user is deleting it.
    get: () => (active.value && (typedLabels.get(active.value.id) ?? active.value.label)) ?? '',
    set(typed) {
      if (!active.value) return
      // Typing the stored name again removes the entry, so this account no longer causes a warning
      // when the window closes.
      if (typed === (active.value.label ?? '')) typedLabels.delete(active.value.id)
      else typedLabels.set(active.value.id, typed)
    },
  })
  const labelSaving = ref(false)
  // Compares what would be sent, so input that oneLine reduces to the stored name needs no save.
  const labelDirty = computed(() => oneLine(label.value) !== (active.value?.label ?? ''))
  const questionnaireSaving = ref(false)

  /** True while a change is being saved. Starting a run or switching the account has to wait. */
  const saving = computed(
    () => store.hhAccounts.switching || letter.saving || blacklistSaving.value || labelSaving.value,
  )

  // Without an HH account, the launch form has a switch for this.
  watch(
    () => active.value && letter.mode,
    (mode) => {
      // Without an account the mode is undefined and the flag keeps its value. The sync flush sets
      // the flag together with the mode, so code that runs right after an edit reads the new one.
      if (mode) store.boardLetters.hh = mode !== 'off'
    },
    { flush: 'sync', immediate: true },
  )

  async function switchHhAccount(id: HhAccount['id']): Promise<void> {
    if (id === active.value?.id || saving.value) return
    // Both saves take the id of the account that is active when they start, so they have to finish
    // before the switch. Passing false leaves out their success messages.
    if (letter.dirty && !(await saveHhCoverSettings(false))) return
    if (labelDirty.value && !(await saveHhAccountLabel(false))) return
    await store.switchHhAccount(id)
  }

  async function saveHhAccountLabel(showSuccess = true): Promise<boolean> {
    const id = active.value?.id
    if (id === undefined || labelSaving.value) return false
    // The raw input is kept beside the cleaned name, because the map holds raw input and is
    // compared with it after the save.
    const typed = label.value
    const wanted = oneLine(typed)
    labelSaving.value = true
    try {
      await store.changeHhAccount(
        id,
        async (client) => ({ label: await client.saveHhAccountLabel(id, wanted) }),
        (account) => (account.label ?? '') === wanted,
      )
      // If the user has typed on during the save, the entry differs from `typed` and stays as an
      // unsaved edit.
      if (typedLabels.get(id) === typed) typedLabels.delete(id)
      if (showSuccess) {
        toast.success(wanted ? t('Название аккаунта сохранено.') : t('Название аккаунта сброшено.'))
      }
      return true
    } catch {
      toast.error(t('Не удалось сохранить название аккаунта.'))
      return false
    } finally {
      labelSaving.value = false
    }
  }

  async function saveHhCoverSettings(showSuccess = true): Promise<boolean> {
    const id = active.value?.id
    if (id === undefined) return false
    // `mode` and `text` are what useLetterDraft prepared for sending: trimmed, and with an empty
    // text unless the mode is 'fixed'. The client it offers is ignored, since changeHhAccount
    // passes one to its own callback.
    const saved = await letter.save({
      send: (_, { mode, text }) =>
        store.changeHhAccount(
          id,
          async (client) => {
            await client.saveHhCoverLetter(id, mode, text)
            return { cover_letter_mode: mode, fixed_cover_letter: text }
          },
          (account) => isSameLetter(letterOf(account), { mode, text }),
        ),
      failure: t('Не удалось сохранить сопроводительное.'),
    })
    if (saved && showSuccess) toast.success(t('Сопроводительное сохранено для этого HH-аккаунта.'))
    return saved
  }

  async function saveHhBlacklist(companies: string[]): Promise<void> {
    const id = active.value?.id
    // There is no draft for this list: a call made while another save or a switch is going on
    // returns without saving or showing a message.
    if (id === undefined || saving.value) return
    blacklistSaving.value = true
    try {
      await store.changeHhAccount(
        id,
        async (client) => ({ blacklisted_companies: await client.saveHhBlacklist(id, companies) }),
        (account) => isSameList(companies, account.blacklisted_companies),
      )
    } catch (error) {
      toast.error(blacklistFailure(error instanceof SidecarRequestError ? error.message : ''))
    } finally {
      blacklistSaving.value = false
    }
  }

  async function toggleHhQuestionnaire(enabled: boolean): Promise<void> {
    const id = active.value?.id
    if (id === undefined || questionnaireSaving.value) return
    questionnaireSaving.value = true
    try {
      await store.changeHhAccount(
        id,
        async (client) => {
          // The result of this call isn't used, so the value that was sent is what goes to the
          // store.
          await client.saveHhQuestionnaireSetting(id, enabled)
          return { answer_employer_questions: enabled }
        },
        (account) => answersQuestions(account) === enabled,
      )
    } catch {
      toast.error(t('Не удалось сохранить настройку анкет'))
    } finally {
      questionnaireSaving.value = false
    }
  }

  // `reactive` unwraps the refs, so useLaunch reads `accounts.saving` without `.value`.
  // Destructuring the result would lose the updates.
  return reactive({
    accounts,
    active,
    saving,
    letter,
    blacklist,
    label,
    labelDirty,
    labelSaving,
    questionnaireSaving,
    switchHhAccount,
    saveHhAccountLabel,
    saveHhCoverSettings,
    saveHhBlacklist,
    toggleHhQuestionnaire,
  })
}

/** Why the list of excluded companies could not be saved. */
const BLACKLIST_REFUSALS: Words = {
  // The keys are error codes that arrive as the message of a SidecarRequestError. The texts are
  // functions, so `t` runs when a message is needed and not when the module loads.
  blacklist_too_many_companies: () => t('Можно исключить не больше 200 компаний.'),
  blacklist_company_too_long: () => t('Название компании должно быть не длиннее 200 символов.'),
}

const blacklistFailure = (code: string) =>
  wordsOf(BLACKLIST_REFUSALS, code) ?? t('Не удалось сохранить список исключённых компаний.')
