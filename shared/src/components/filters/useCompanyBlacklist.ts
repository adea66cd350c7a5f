import { computed, onScopeDispose, reactive, ref, shallowReactive, watch } from 'vue'
import { api } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { onUserGone } from '@shared/lib/keptDrafts'
import { onServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import { oneLine } from '@shared/utils/oneLine'
import { waitAtMost } from '@shared/utils/waitAtMost'

/** The same text for names that mean the same company: letter case and additional blanks don't matter. */
export const companyKey = (name: string): string => oneLine(name).toLocaleLowerCase()

const isSame = (name: string) => (other: string) => companyKey(other) === companyKey(name)

/** How long a run waits for companies that are being excluded. */
const START_MS = 15_000

/** What the user has done to the blacklist of an HH account and the server hasn't yet. */
interface Change {
  /** Null stands for the active account. */
  account: number | null
  name: string
  isAdded: boolean
  /** Why it failed; empty while it is on its way. */
  problem: string
}

/** One that failed stays until the user repeats or dismisses it, also when their session has expired meanwhile. */
const changes = shallowReactive(new Set<Change>())
const idOf = (account: number | null | undefined) => account ?? activeHhAccount.value ?? null
const changesOf = (id: number | null | undefined) =>
  [...changes].filter(({ account }) => idOf(account) === idOf(id))
const forget = (gone: Change[]) => gone.forEach((change) => changes.delete(change))
const isUnderWay = ({ problem }: Change) => !problem
const hasFailed = ({ problem }: Change) => Boolean(problem)
onUserGone(() => changes.clear())
onServerStateEvent((event) => {
  if (event === 'hh-session-switched') forget([...changes].filter(({ account }) => account === null))
})
warnBeforeDraftLoss(() => [...changes].some(isUnderWay))

/** The lists on screen. They are called with each change that the server has. */
const shownLists = new Set<(change: Change) => void>()
/** Changes go to the server one after the other. */
let latest: Promise<unknown> = Promise.resolve()

/** Returns whether the server has the change afterwards, unless the user has changed their mind about the company. */
function carryOut(change: Change, tellFailure = true): Promise<boolean> {
  const session = sessionEpoch.value
  forget(changesOf(change.account).filter(({ name }) => isSame(name)(change.name)))
  changes.add(change)
  const end = latest.then(async () => {
    if (!changes.has(change)) return false
    const problem = await send(change, () => session === sessionEpoch.value)
    if (!changes.delete(change)) return false
    if (!problem) return true
    const failed = { ...change, problem }
    changes.add(failed)
    if (tellFailure) useToast().error(failuresText([failed]))
    return false
  })
  latest = end
  return end
}

/** Returns why the server doesn't have the change afterwards; empty if it has. */
async function send(change: Change, isSignedIn: () => boolean): Promise<string> {
  const { account, name, isAdded } = change
  const read = async () => {
    // Nothing goes on for the next user.
    if (!isSignedIn()) throw new Error()
    const list = await api.getBlacklist(account)
    if (!isSignedIn()) throw new Error()
    return list.filter((entry) => isSame(name)(entry.company_name))
  }
  try {
    if (!isAdded) for (const { id } of await read()) await api.removeFromBlacklist(id, account)
    else if (!isSignedIn() || (await api.addToBlacklist(name, account))?.error) throw new Error()
  } catch (failure) {
    // The answer may have been lost.
    const held = await read().catch(() => null)
    if (!held || held.length > 0 !== isAdded) {
      return failureText(
        failure,
        isAdded
          ? t('Не удалось добавить компанию. Попробуй ещё раз.')
          : t('Не удалось удалить компанию. Попробуй ещё раз.'),
      )
    }
  }
  for (const show of shownLists) show(change)
  return ''
}

/** For example “Вектор, Кедр: Список занят”. */
const failuresText = (failed: Change[]) =>
  [...new Set(failed.map(({ problem }) => problem))]
    .map((problem) => {
      const names = failed
        .filter((change) => change.problem === problem)
        .map(({ name, isAdded }) => (isAdded ? name : t('Удалить {p0}', { p0: name })))
      return `${names.join(', ')}: ${problem}`
    })
    .join(' · ')

/** What the server hasn't yet of the list by which a run of this account goes. */
const openChanges = (account: number | null | undefined) =>
  account === undefined ? [...changes] : changesOf(account)

/** Whether the user has changed the active account's blacklist and the server doesn't know it yet. */
export const hasOpenExclusions = (): boolean => openChanges(activeHhAccount.value).length > 0

/**
 * Call it before a run begins: a company that the user has excluded has to be on the server. Tries again what has failed,
 * and waits until the server has been told everything. Returns why the run can't begin; empty if it can. `account` is the
 * one for which it runs.
 */
export async function storeExclusions(account = activeHhAccount.value): Promise<string> {
  const session = sessionEpoch.value
  const missing = () => openChanges(account)
  const finish = async () => {
    while (missing().some(isUnderWay)) await latest
  }
  for (const change of missing().filter(hasFailed)) void carryOut({ ...change, problem: '' }, false)
  await waitAtMost(START_MS, finish())
  if (session !== sessionEpoch.value) return t('Вход закончился раньше. Войди и запусти ещё раз.')
  const silence = t('Сервер не отвечает, поэтому ничего не сделано. Попробуй ещё раз.')
  const reasons = failuresText(missing().map((change) => ({ ...change, problem: change.problem || silence })))
  return reasons && `${t('Чёрный список компаний')}. ${reasons}`
}

/**
 * The companies to which an HH account doesn't apply. Changes are saved at once, for the account whose list is shown.
 * The list shows them before the server has them, and the user goes on with the next name however far away it is.
 * `account` returns its id: null stands for the active account, and undefined means that it isn't known yet.
 */
export function useCompanyBlacklist(account: () => number | null | undefined) {
  const list = useLoad(
    async () => (await api.getBlacklist(account())).map((entry) => entry.company_name),
    () => t('Не удалось загрузить чёрный список. Попробуй ещё раз.'),
    {
      onAnswer(names) {
        // It has arrived after all, or was done elsewhere.
        const isDone = ({ name, isAdded }: Change) => names.some(isSame(name)) === isAdded
        forget(failed.value.filter(isDone))
      },
    },
  )
  const typed = ref('')
  const own = computed(() => changesOf(account()))
  const failed = computed(() => own.value.filter(hasFailed))

  const withChange = (names: string[], { name, isAdded }: Change) => {
    const others = names.filter((other) => !isSame(name)(other))
    if (!isAdded) return others
    return others.length < names.length ? names : [...names, name]
  }
  const companies = computed(() => list.data && own.value.filter(isUnderWay).reduce(withChange, list.data))
  const show = (change: Change) => {
    if (idOf(change.account) !== idOf(account())) return
    list.update((names) => withChange(names, change))
    // It may have been changed elsewhere, too.
    void list.refresh()
  }
  shownLists.add(show)
  onScopeDispose(() => shownLists.delete(show))

  let firstRead: Promise<unknown> = Promise.resolve()
  watch(
    account,
    (id, before) => {
      // Only its id has become known, and the user may be typing.
      if (before === null && id === activeHhAccount.value) return void list.refresh()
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
    // After a failed removal nobody can be sure that it is still there.
    const isListed =
      companies.value?.some(isSame(name)) && !failed.value.some((each) => isSame(name)(each.name))
    return name && !isListed && (await change(name, true)) ? name : ''
  }

  return reactive({
    /** Null until the list has been read. */
    companies,
    loadError: computed(() => list.error),
    load: list.load,
    /** Resolves when the list of the present account has been read, or could not be. */
    settled: () => firstRead,
    typed,
    /** What has gone wrong, by company. */
    error: computed(() => failuresText(failed.value)),
    repeat: () => failed.value.forEach(({ name, isAdded }) => void change(name, isAdded)),
    dismiss() {
      forget(failed.value)
      void list.refresh({ tellFailure: true })
    },
    add,
    remove: (name: string) => change(name, false),
  })
}

export type CompanyBlacklist = ReturnType<typeof useCompanyBlacklist>
