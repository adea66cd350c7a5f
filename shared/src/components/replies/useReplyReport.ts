import { computed, onMounted, reactive, readonly, ref, watch } from 'vue'
import { api, type DailyReplyReport, type ReplyReportAccount } from '@shared/api'
import { usePagedList } from '@shared/composables/usePagedList'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import { EVENT_KINDS, type EventKind } from './eventKinds'
import { FIRST_DAY, moscowDay, shiftDay } from './moscowDay'

const PAGE_SIZE = 50

interface Choice {
  /** Empty while the date field is. */
  day: string
  kind: EventKind | 'all'
  /** "all", "unassigned", or the id of an account. */
  account: string
}

const ALL = { kind: 'all', account: 'all' } as const

export const accountValue = ({ id }: ReplyReportAccount) => (id === null ? 'unassigned' : String(id))

/** An account to which nobody has given a name must not become an empty line in the filter. */
const named = (account: ReplyReportAccount): ReplyReportAccount =>
  account.label || account.id === null ? account : { ...account, label: hhAccountLabel(null, account.id) }

/** What happened on one day in Moscow: the AI's replies, and the changes of the applications' statuses. */
export function useReplyReport() {
  const today = ref(moscowDay())
  const choice = reactive<Choice>({ day: today.value, ...ALL })
  const accounts = ref<readonly ReplyReportAccount[]>([])

  const list = usePagedList(
    async (offset, shown: DailyReplyReport | null) => {
      const { day, kind, account } = choice
      if (!/^\d{4}-\d\d-\d\d$/.test(day) || day > today.value)
        throw new Error(t('Выберите дату не позднее сегодняшней'))
      const isOne = account !== 'all' && account !== 'unassigned'
      const answer = await api.getDailyReplyReport(day, offset, PAGE_SIZE, shown?.as_of, {
        kind: kind === 'all' ? null : kind,
        session_id: isOne ? account : null,
        unassigned: account === 'unassigned',
      })
      // Without the figures it is no report, and no sign of a day without events.
      if (!answer?.summary) throw new Error()
      return answer
    },
    (failure) => failureText(failure, t('Не удалось загрузить отчёт')),
  )

  watch(
    () => list.answer?.accounts,
    (known) => {
      if (known) accounts.value = known.map(named)
    },
  )

  function load(): void {
    today.value = moscowDay()
    void list.load()
  }

  function choose(changes: Partial<Choice>): void {
    const before = { ...choice }
    Object.assign(choice, changes)
    if (JSON.stringify(before) !== JSON.stringify(choice)) load()
  }

  function showToday(): void {
    const day = moscowDay()
    if (day === choice.day) load()
    else choose({ day })
  }

  const account = computed(() => accounts.value.find((known) => accountValue(known) === choice.account))
  const scopeLabel = computed(() => {
    const kind = choice.kind === 'all' ? t('Все события') : EVENT_KINDS[choice.kind].filter()
    const whose =
      choice.account === 'all' ? t('Все аккаунты') : (account.value?.label ?? t('Аккаунт из истории'))
    return `${kind} · ${whose}`
  })

  /** Since when the service has kept the changes, if the day lies before. */
  const historySince = computed(() => {
    const since = list.answer?.history_started_at
    return since && choice.day <= moscowDay(new Date(since)) ? since : null
  })

  onMounted(load)

  return reactive({
    list,
    today: readonly(today),
    choice: readonly(choice),
    accounts: readonly(accounts),
    isFiltered: computed(() => choice.kind !== 'all' || choice.account !== 'all'),
    canGoBack: computed(() => choice.day > FIRST_DAY),
    canGoOn: computed(() => choice.day !== '' && choice.day < today.value),
    scopeLabel,
    historySince,
    load,
    choose,
    step: (days: number) => choose({ day: shiftDay(choice.day, days) }),
    showToday,
    clearFilters: () => choose(ALL),
  })
}

export type ReplyReport = ReturnType<typeof useReplyReport>
