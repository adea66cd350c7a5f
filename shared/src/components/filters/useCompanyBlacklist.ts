import { computed, reactive, readonly, ref, watch } from 'vue'
import { api } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { oneLine } from '@shared/utils/oneLine'

/** The same text for names that mean the same company: letter case and additional blanks don't matter. */
export const companyKey = (name: string): string => oneLine(name).toLocaleLowerCase()

/**
 * The companies to which an HH account doesn't apply. Changes are saved at once, for the account whose list is shown.
 * `account` returns its id: null stands for the active account, and undefined means that it isn't known yet.
 */
export function useCompanyBlacklist(account: () => number | null | undefined) {
  const list = useLoad(
    () => api.getBlacklist(account()),
    () => t('Не удалось загрузить чёрный список. Попробуй ещё раз.'),
  )
  const typed = ref('')
  const saving = ref(false)
  const error = ref('')
  /** The entry that is being removed is no longer shown. */
  const leaving = ref<number | null>(null)

  const find = (name: string) =>
    list.data?.find((entry) => companyKey(entry.company_name) === companyKey(name))

  let firstRead: Promise<unknown> = Promise.resolve()
  watch(
    account,
    (id) => {
      list.reset()
      error.value = ''
      if (id !== undefined) firstRead = list.load()
    },
    { immediate: true, flush: 'sync' },
  )

  /** Reads the list after a success and after a failure, since an answer can be lost. Returns whether it was done. */
  async function change(
    request: Promise<unknown>,
    isDone: () => boolean,
    fallback: string,
  ): Promise<boolean> {
    const owner = account()
    saving.value = true
    error.value = ''
    const failure = await request.then(
      () => null,
      (reason: unknown) => ({ reason }),
    )
    const isRead = await list.refresh({ tellFailure: !failure })
    // The list of another account, which has become active meanwhile, doesn't tell.
    const done = isRead && owner === account() ? isDone() : !failure
    if (!done) error.value = failureText(failure?.reason, fallback)
    leaving.value = null
    saving.value = false
    return done
  }

  /** Adds the typed name. Returns it when it has been added, else an empty text. */
  async function add(): Promise<string> {
    const name = oneLine(typed.value)
    if (saving.value || !name) return ''
    if (find(name)) {
      typed.value = ''
      return ''
    }
    const added = await change(
      api.addToBlacklist(name, account()),
      () => Boolean(find(name)),
      t('Не удалось добавить компанию. Попробуй ещё раз.'),
    )
    if (!added) return ''
    if (companyKey(typed.value) === companyKey(name)) typed.value = ''
    return name
  }

  async function remove(name: string): Promise<void> {
    const entry = find(name)
    if (saving.value || !entry) return
    leaving.value = entry.id
    await change(
      api.removeFromBlacklist(entry.id, account()),
      () => !list.data?.some(({ id }) => id === entry.id),
      t('Не удалось удалить компанию. Попробуй ещё раз.'),
    )
  }

  return reactive({
    /** Null until the list has been read. */
    companies: computed(
      () => list.data?.filter(({ id }) => id !== leaving.value).map((entry) => entry.company_name) ?? null,
    ),
    loadError: computed(() => list.error),
    load: list.load,
    /** Resolves when the list of the present account has been read, or could not be. */
    settled: () => firstRead,
    typed,
    saving: readonly(saving),
    error: readonly(error),
    add,
    remove,
  })
}

export type CompanyBlacklist = ReturnType<typeof useCompanyBlacklist>
