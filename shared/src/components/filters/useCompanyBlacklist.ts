import { computed, onScopeDispose, reactive, ref, shallowReactive, watch } from 'vue'
import { api, type BlacklistEntry } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { onServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import { oneLine } from '@shared/utils/oneLine'

/** The same text for names that mean the same company: letter case and additional blanks don't matter. */
export const companyKey = (name: string): string => oneLine(name).toLocaleLowerCase()

const isIn = (list: BlacklistEntry[], name: string) =>
  list.some((entry) => companyKey(entry.company_name) === companyKey(name))

/** What the user has done to the blacklist of an HH account and the server hasn't yet. */
interface Change {
  /** Null stands for the active account. */
  account: number | null
  name: string
  isAdded: boolean
  /** Why it failed; empty while it is on its way. */
  problem: string
}

/** One that failed stays until the user repeats or dismisses it, whatever pages they open meanwhile. */
const changes = shallowReactive(new Map<string, Change>())
const keyOf = ({ account, name }: Change) => `${account} ${companyKey(name)}`
const isUnderWay = ({ problem }: Change) => !problem
/** Changes go to the server one after the other. */
let latest: Promise<unknown> = Promise.resolve()

warnBeforeDraftLoss(() => [...changes.values()].some(isUnderWay))
onServerStateEvent((event) => {
  if (event === 'session-reset') changes.clear()
})

interface ShownList {
  account: () => number | null | undefined
  /** Reads the list again and shows it. Returns null if that fails. */
  read: (options: { tellFailure: boolean }) => Promise<BlacklistEntry[] | null>
}
const shownLists = new Set<ShownList>()
const shownListOf = (change: Change) => [...shownLists].find(({ account }) => account() === change.account)

/** Returns whether the server has the change afterwards. */
function carryOut(change: Change): Promise<boolean> {
  const key = keyOf(change)
  const session = sessionEpoch.value
  changes.set(key, change)
  /** The user has changed their mind about the company. */
  const isReplaced = () => changes.has(key) && changes.get(key) !== change
  const end = latest.then(async () => {
    // Nothing goes on for the next user.
    if (isReplaced() || session !== sessionEpoch.value) return false
    const problem = await send(change)
    if (isReplaced()) return !problem
    if (!problem) changes.delete(key)
    else if (changes.has(key)) changes.set(key, { ...change, problem })
    if (problem && !shownListOf(change)) tellFailure({ ...change, problem })
    return !problem
  })
  latest = end
  return end
}

/** Returns why the server doesn't have the change afterwards; empty if it has. */
async function send(change: Change): Promise<string> {
  const failure = await request(change).then(
    () => null,
    (reason: unknown) => ({ reason }),
  )
  // Read also after a failure, since an answer can be lost.
  const list = await shownListOf(change)?.read({ tellFailure: !failure })
  const held = list ?? (shownListOf(change) ? null : await api.getBlacklist(change.account).catch(() => null))
  if (held ? isIn(held, change.name) === change.isAdded : !failure) return ''
  return failureText(
    failure?.reason,
    change.isAdded
      ? t('Не удалось добавить компанию. Попробуй ещё раз.')
      : t('Не удалось удалить компанию. Попробуй ещё раз.'),
  )
}

async function request({ account, name, isAdded }: Change): Promise<void> {
  if (isAdded) return void (await api.addToBlacklist(name, account))
  const held = await api.getBlacklist(account)
  for (const entry of held.filter((each) => isIn([each], name)))
    await api.removeFromBlacklist(entry.id, account)
}

const repeat = (change: Change) => void carryOut({ ...change, problem: '' })
const failureLine = ({ name, problem }: Change) => `${name}: ${problem}`
const tellFailure = (change: Change) => void useToast().error(failureLine(change))

/**
 * Call it before a run begins: a company that the user has just excluded has to be on the server. Tries again what has
 * failed, and waits until the server has been told everything. Returns why the run can't begin; empty if it can.
 */
export async function storeExclusions(): Promise<string> {
  const session = sessionEpoch.value
  const failed = () =>
    [...changes.values()].filter(
      ({ account, problem }) => problem && (account === null || account === activeHhAccount.value),
    )
  failed().forEach(repeat)
  while ([...changes.values()].some(isUnderWay)) await latest
  if (session !== sessionEpoch.value) return t('Вход закончился раньше. Войди и запусти ещё раз.')
  const lines = failed().map(failureLine)
  return lines.length > 0 ? [`${t('Чёрный список компаний')}.`, ...lines].join('\n') : ''
}

/**
 * The companies to which an HH account doesn't apply. Changes are saved at once, for the account whose list is shown.
 * The list shows them before the server has them, and the user goes on with the next name however far away it is.
 * `account` returns its id: null stands for the active account, and undefined means that it isn't known yet.
 */
export function useCompanyBlacklist(account: () => number | null | undefined) {
  const list = useLoad(
    () => api.getBlacklist(account()),
    () => t('Не удалось загрузить чёрный список. Попробуй ещё раз.'),
  )
  const typed = ref('')

  const own = computed(() => [...changes.values()].filter((change) => change.account === account()))
  const failed = computed(() =>
    own.value.filter(({ name, isAdded, problem }) => problem && isIn(list.data ?? [], name) !== isAdded),
  )
  const companies = computed(() => {
    if (!list.data) return null
    const names = new Map(list.data.map(({ company_name: name }) => [companyKey(name), name]))
    for (const { name, isAdded } of own.value.filter(isUnderWay)) {
      if (!isAdded) names.delete(companyKey(name))
      else if (!isIn(list.data, name)) names.set(companyKey(name), name)
    }
    return [...names.values()]
  })

  const shown: ShownList = {
    account,
    read: async (options) => ((await list.refresh(options)) ? list.data : null),
  }
  shownLists.add(shown)
  onScopeDispose(() => {
    shownLists.delete(shown)
    // They may have failed while the list was out of sight.
    failed.value.forEach(tellFailure)
  })

  let firstRead: Promise<unknown> = Promise.resolve()
  watch(
    account,
    (id) => {
      list.reset()
      if (id !== undefined) firstRead = list.load()
    },
    { immediate: true, flush: 'sync' },
  )

  const change = (name: string, isAdded: boolean) =>
    carryOut({ account: account() ?? null, name, isAdded, problem: '' })

  /** Adds the typed name. Returns it when it has been added, else an empty text. */
  async function add(): Promise<string> {
    const name = oneLine(typed.value)
    typed.value = ''
    if (!name) return ''
    if (companies.value?.some((listed) => companyKey(listed) === companyKey(name))) {
      // The user no longer wants to remove it.
      dismiss(failed.value.filter((each) => companyKey(each.name) === companyKey(name)))
      return ''
    }
    return (await change(name, true)) ? name : ''
  }

  const dismiss = (refused: Change[]) => refused.forEach((each) => changes.delete(keyOf(each)))

  return reactive({
    /** Null until the list has been read. */
    companies,
    loadError: computed(() => list.error),
    load: list.load,
    /** Resolves when the list of the present account has been read, or could not be. */
    settled: () => firstRead,
    typed,
    /** What has gone wrong, a line for each company. */
    error: computed(() => failed.value.map(failureLine).join('\n')),
    repeat: () => failed.value.forEach(repeat),
    dismiss: () => dismiss(failed.value),
    add,
    remove: (name: string) => change(name, false),
  })
}

export type CompanyBlacklist = ReturnType<typeof useCompanyBlacklist>
