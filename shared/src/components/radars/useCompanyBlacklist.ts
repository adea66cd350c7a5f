import { computed, reactive, ref } from 'vue'
import { api } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'

/** The companies that an HH account leaves alone. Without an id it is the active account. Changes are saved at once. */
export function useCompanyBlacklist(accountId: number | null | undefined) {
  const list = useLoad(
    async () => (await api.getBlacklist(accountId)).items ?? [],
    () => t('Не удалось загрузить чёрный список. Попробуй ещё раз.'),
  )
  const typed = ref('')
  const saving = ref(false)
  const error = ref('')

  /** The entry that is being removed is no longer shown. */
  const leaving = ref<number | null>(null)

  const find = (name: string) => list.data?.find((entry) => entry.company_name === name)

  /** Reads the list afterwards in any case: perhaps only the answer was lost. */
  async function change(send: Promise<{ ok?: boolean }>, isDone: () => boolean, failure: string) {
    saving.value = true
    error.value = ''
    await send.catch(() => null)
    await list.refresh({ tellFailure: true })
    if (!isDone()) error.value = failure
    leaving.value = null
    saving.value = false
  }

  async function add(): Promise<void> {
    const name = typed.value.trim()
    if (saving.value || !name) return
    await change(
      api.addToBlacklist(name, accountId),
      () => Boolean(find(name)),
      t('Не удалось добавить компанию. Попробуй ещё раз.'),
    )
    if (!error.value) typed.value = ''
  }

  async function remove(name: string): Promise<void> {
    const entry = find(name)
    if (saving.value || !entry) return
    leaving.value = entry.id
    await change(
      api.removeFromBlacklist(entry.id, accountId),
      () => !list.data?.some(({ id }) => id === entry.id),
      t('Не удалось удалить компанию. Попробуй ещё раз.'),
    )
  }

  return reactive({
    companies: computed(
      () => list.data?.filter(({ id }) => id !== leaving.value).map((entry) => entry.company_name) ?? null,
    ),
    loadError: computed(() => list.error),
    load: list.load,
    typed,
    saving,
    error,
    add,
    remove,
  })
}
