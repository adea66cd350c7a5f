import { computed, reactive, ref, watch } from 'vue'
import { noteHhAccountChoice } from '@/lib/boardSessions'
import { activateHhAccount, findActiveHhAccount, hhAccountLabel, withActiveHhAccount } from '@/lib/hhAccounts'
import { type HhAccount, type HhCoverLetterMode, SidecarRequestError } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { oneLine } from '@shared/utils/oneLine'
import { useLetterDraft } from './useLetterDraft'

const letterOf = (account: HhAccount): Letter<HhCoverLetterMode> => ({
  mode: account.cover_letter_mode ?? 'server',
  text: account.fixed_cover_letter ?? '',
})

/**
 * Settings that the sidecar stores for each HH account. Each one is saved separately, for the account that was
 * active when its save started.
 */
export function useHhAccountSettings() {
  const store = useRunStore()
  const toast = useToast()

  const accounts = ref<HhAccount[]>([])
  const active = computed(() => findActiveHhAccount(accounts.value))
  const switching = ref(false)

  const storedLetter = computed(() => active.value && letterOf(active.value))
  const letter = useLetterDraft<HhCoverLetterMode>({
    key: () => active.value && `hh:${active.value.id}`,
    stored: () => storedLetter.value,
    firstMode: 'server',
  })
  const blacklist = ref<string[]>([])
  const blacklistSaving = ref(false)
  const label = ref('')
  const labelSaving = ref(false)
  const labelDirty = computed(() => oneLine(label.value) !== (active.value?.label ?? ''))
  const questionnaireSaving = ref(false)

  /** True while a change is being saved. Starting a run or switching the account has to wait. */
  const saving = computed(
    () => switching.value || letter.saving || blacklistSaving.value || labelSaving.value,
  )

  // Without an HH account, the launch form has a switch for this.
  watch(
    () => active.value && letter.mode,
    (mode) => {
      if (mode) store.boardLetters.hh = mode !== 'off'
    },
    { flush: 'sync' },
  )

  function patch(id: HhAccount['id'], fields: Partial<HhAccount>): void {
    accounts.value = accounts.value.map((account) =>
      account.id === id ? { ...account, ...fields } : account,
    )
  }

  function fillForm(account?: HhAccount): void {
    blacklist.value = [...(account?.blacklisted_companies ?? [])]
    label.value = account?.label ?? ''
  }

  /** The accounts are read once per visit, so this overwrites no edits. */
  function showAccounts(read: HhAccount[]): void {
    accounts.value = read
    fillForm(active.value)
  }

  async function switchHhAccount(id: HhAccount['id']): Promise<void> {
    if (id === active.value?.id || saving.value) return
    switching.value = true
    try {
      if (letter.dirty && !(await saveHhCoverSettings(false))) return
      if (labelDirty.value && !(await saveHhAccountLabel(false))) return
      const client = await store.init()
      if (!client) return void toast.error(t('Не удалось связаться с приложением.'))
      await activateHhAccount(client, id)
      noteHhAccountChoice()
      accounts.value = withActiveHhAccount(accounts.value, id)
      fillForm(active.value)
      if (active.value) toast.success(t('Выбран {p0}', { p0: hhAccountLabel(active.value) }))
    } catch {
      toast.error(t('Не удалось переключить HH-аккаунт.'))
    } finally {
      switching.value = false
    }
  }

  async function saveHhAccountLabel(showSuccess = true): Promise<boolean> {
    const id = active.value?.id
    if (id === undefined || labelSaving.value) return false
    labelSaving.value = true
    try {
      const client = await store.init()
      if (!client) {
        toast.error(t('Не удалось связаться с приложением.'))
        return false
      }
      const stored = await client.saveHhAccountLabel(id, oneLine(label.value))
      patch(id, { label: stored })
      if (active.value?.id === id) label.value = stored
      if (showSuccess) {
        toast.success(stored ? t('Название аккаунта сохранено.') : t('Название аккаунта сброшено.'))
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
    const saved = await letter.save({
      send: async (client, { mode, text }) => {
        await client.saveHhCoverLetter(id, mode, text)
        patch(id, { cover_letter_mode: mode, fixed_cover_letter: text })
      },
      failure: t('Не удалось сохранить сопроводительное.'),
    })
    if (saved && showSuccess) toast.success(t('Сопроводительное сохранено для этого HH-аккаунта.'))
    return saved
  }

  /** Calls `settled` exactly once, after a success or a failure. */
  async function saveHhBlacklist(companies = blacklist.value, settled = () => {}): Promise<void> {
    const id = active.value?.id
    if (id === undefined) toast.error(t('Сначала подключи HH-аккаунт.'))
    if (id === undefined || blacklistSaving.value || switching.value) return settled()
    blacklistSaving.value = true
    try {
      const client = await store.init()
      if (!client) throw new Error('no sidecar')
      patch(id, { blacklisted_companies: await client.saveHhBlacklist(id, companies) })
    } catch (error) {
      toast.error(blacklistFailure(error instanceof SidecarRequestError ? error.message : ''))
    } finally {
      // After a failure, this shows the previous list again.
      if (active.value?.id === id) blacklist.value = [...(active.value.blacklisted_companies ?? [])]
      blacklistSaving.value = false
      settled()
    }
  }

  async function toggleHhQuestionnaire(enabled: boolean): Promise<void> {
    const id = active.value?.id
    if (id === undefined || questionnaireSaving.value) return
    questionnaireSaving.value = true
    try {
      const client = await store.init()
      if (!client) throw new Error('no sidecar')
      await client.saveHhQuestionnaireSetting(id, enabled)
      patch(id, { answer_employer_questions: enabled })
    } catch {
      toast.error(t('Не удалось сохранить настройку анкет'))
    } finally {
      questionnaireSaving.value = false
    }
  }

  return reactive({
    accounts,
    active,
    switching,
    saving,
    letter,
    blacklist,
    blacklistSaving,
    label,
    labelDirty,
    labelSaving,
    questionnaireSaving,
    showAccounts,
    switchHhAccount,
    saveHhAccountLabel,
    saveHhCoverSettings,
    saveHhBlacklist,
    toggleHhQuestionnaire,
  })
}

function blacklistFailure(code: string): string {
  switch (code) {
    case 'blacklist_too_many_companies':
      return t('Можно исключить не больше 200 компаний.')
    case 'blacklist_company_too_long':
      return t('Название компании должно быть не длиннее 200 символов.')
    default:
      return t('Не удалось сохранить список исключённых компаний.')
  }
}
