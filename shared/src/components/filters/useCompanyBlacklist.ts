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

/** The companies in a text with semicolons between them. A comma can belong to a name. */
export const companiesIn = (text: string): string[] => text.split(';').map(oneLine).filter(Boolean)

/** How long a run waits for companies that are being excluded, while nothing happens. */
export const SILENCE_MS = 15_000
/** How many companies a message names. */
const NAMED = 5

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
function carryOut(change: Change): Promise<boolean> {
  const session = sessionEpoch.value
  forget(changesOf(change.account).filter(({ name }) => isSame(name)(change.name)))
  changes.add(change)
  const end = latest.then(async () => {
    if (!changes.has(change)) return false
    const problem = await send(change, () => session === sessionEpoch.value)
    if (!changes.delete(change)) return false
    if (!problem) return true
    changes.add({ ...change, problem })
    return false
  })
  latest = end
  return end
}

/** The same for several changes of an account. One message tells of all that have failed. */
async function carryOutAll(wanted: Change[]): Promise<boolean[]> {
  const done = await Promise.all(wanted.map(carryOut))
  const isWanted = ({ account, name }: Change) =>
    wanted.some((change) => change.account === account && isSame(name)(change.name))
  const refused = [...changes].filter((change) => hasFailed(change) && isWanted(change))
  if (refused.length > 0) useToast().error(failuresText(refused))
  return done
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
      const shown = names.slice(0, NAMED).join(', ')
      return `${names.length > NAMED ? `${shown}… (${names.length})` : shown}: ${problem}`
    })
    .join(' · ')

/** What the server hasn't yet of the list by which a run of this account goes. */
const openChanges = (account: number | null | undefined) =>
  account === undefined ? [...changes] : changesOf(account)

/** How many changes of blacklists are on their way to the server. */
export const countChanges = (): number => [...changes].filter(isUnderWay).length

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
  const underWay = () => missing().filter(isUnderWay).length
  const finish = async () => {
    while (underWay() > 0) await latest
  }
  for (const change of missing().filter(hasFailed)) void carryOut({ ...change, problem: '' })
  // A pasted list of companies can take a minute.
  for (let before = Infinity; underWay() > 0 && underWay() < before;) {
    before = underWay()
    await waitAtMost(SILENCE_MS, finish())
  }
  if (session !== sessionEpoch.value) return t('Сессия закончилась до запуска. Войди и запусти ещё раз.')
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

  const withChanges = (names: string[], done: Change[]) => {
    const byKey = new Map(names.map((name) => [companyKey(name), name]))
    for (const { name, isAdded } of done) {
      const key = companyKey(name)
      if (!isAdded) byKey.delete(key)
      else if (!byKey.has(key)) byKey.set(key, name)
    }
    return [...byKey.values()]
  }
  const companies = computed(() => list.data && withChanges(list.data, own.value.filter(isUnderWay)))
  const show = (change: Change) => {
    if (idOf(change.account) !== idOf(account())) return
    list.update((names) => withChanges(names, [change]))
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

  const change = (names: string[], isAdded: boolean) =>
    carryOutAll(names.map((name) => ({ account: account() ?? null, name, isAdded, problem: '' })))

  /** Adds what is typed. Returns the name if it is one and has been added, else an empty text. */
  async function add(): Promise<string> {
    const names = companiesIn(typed.value)
    typed.value = ''
    // After a failed removal nobody can be sure that it is still there.
    const isListed = (name: string) =>
      companies.value?.some(isSame(name)) && !failed.value.some((each) => isSame(name)(each.name))
    const missing = names.filter((name) => !isListed(name))
    const added = await change(missing, true)
    return added.length === 1 && added[0] ? missing[0]! : ''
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
    repeat: () => void carryOutAll(failed.value.map((change) => ({ ...change, problem: '' }))),
    dismiss() {
      forget(failed.value)
      void list.refresh({ tellFailure: true })
    },
    add,
    remove: (name: string) => change([name], false),
  })
}

export type CompanyBlacklist = ReturnType<typeof useCompanyBlacklist>
