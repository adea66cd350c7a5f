import { computed, reactive, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { launchActiveFilterChips } from '@shared/components/applySettings/applySettingsSummary'
import { useVacancyCountPreview } from '@shared/components/applySettings/useVacancyCountPreview'
import { useKeptView } from '@shared/composables/useKeptView'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { sessionRecord } from '@shared/lib/sessionRecord'
import { clampInt } from '@shared/utils/clampInt'
import type { LaunchState } from './launchState'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchResumes } from './useLaunchResumes'
import type { LaunchSettings } from './useLaunchSettings'

export const MAX_VACANCIES = 100
const DEFAULT_VACANCIES = 10

/** What the user has typed. Kept while they visit other pages and over a reload, until they sign out. */
const typed = sessionRecord<{ query: string; target: number | null }>('zelvora_server_launch_form')

interface Parts {
  account: LaunchAccount
  settings: LaunchSettings
  resumes: LaunchResumes
}

/**
 * The search query and the number of applications, a preview of how many vacancies that finds, and the reason why a run
 * can't start.
 */
export function useLaunchForm(page: LaunchState, { account, settings, resumes }: Parts) {
  const route = useRoute()
  const { path } = route
  const given = () => String(route.query.q ?? '').trim()
  const { query: typedQuery = '', target: typedTarget = DEFAULT_VACANCIES } = typed.read()
  const { query, target } = useKeptView('launch-form', {
    query: ref(given() || typedQuery),
    target: ref(typedTarget),
  })
  watch([query, target], () => void typed.write({ query: query.value, target: target.value }), {
    immediate: true,
  })
  // When the user leaves, `route` changes to the next page before this one is unmounted. Ignore the query of that page.
  watch(given, (text) => {
    if (text && route.path === path) query.value = text
  })

  const preview = useVacancyCountPreview(query, () => settings.filters, { enabled: () => settings.ready })
  const chips = computed(() => launchActiveFilterChips(settings.summary, settings.filters))
  const noQuery = () => t('Введи поисковый запрос')
  const noResume = () => t('Выбери резюме для откликов')
  const loadingSettings = () => t('Загружаем сохранённые настройки откликов')
  const savingModel = () => t('Сохраняем выбранную модель')
  const loadingResumes = () => t('Загружаем резюме для откликов')

  /** Tells the user why a run can't start now; empty if it can. */
  const blockedBy = computed(() => {
    if (page.starting) return ''
    if (page.taskActive) return t('Уже идёт другой автоотклик')
    return settingsProblem() || limitProblem() || accountProblem() || resumeProblem()
  })

  function settingsProblem(): string {
    const { hydration, model, controller, record } = settings
    const { coverLetterMode } = controller.state
    if (hydration === 'loading') return loadingSettings()
    if (hydration === 'error') return t('Повтори загрузку сохранённых настроек перед запуском')
    if (coverLetterMode === 'ai' && model.saving) return savingModel()
    if (coverLetterMode === 'ai' && model.error) return t('Повтори выбор модели перед запуском')
    // If the user chose to send their own letter but left it empty, the server would let the AI write one.
    return record.letterProblem()
  }

  function limitProblem(): string {
    if (account.paused) {
      return account.pausedUntil
        ? t('Отклики этого аккаунта на паузе до {p0}', { p0: account.pausedUntil })
        : t('Отклики этого аккаунта временно на паузе')
    }
    if (!account.budgetSpent) return ''
    const texts = { p0: HH_SITE, p1: account.budgetReset }
    return account.budgetReset
      ? t(
          'Лимит {p0} исчерпан на этом аккаунте — сброс {p1}. Переключись на другой аккаунт, у него свой лимит.',
          texts,
        )
      : t('Лимит {p0} исчерпан на этом аккаунте. Переключись на другой аккаунт, у него свой лимит.', texts)
  }

  function accountProblem(): string {
    if (!query.value.trim()) return noQuery()
    if (!account.dashboard) return t('Не удалось загрузить данные. Проверь соединение.')
    if (!account.session) return t('Подключи {p0} в «Настройках откликов»', { p0: HH_SITE })
    return account.session.is_valid ? '' : t('Сессия {p0} истекла — переавторизуйся', { p0: HH_SITE })
  }

  function resumeProblem(): string {
    if (resumes.blockReason) return resumes.blockReason
    if (resumes.loading) return loadingResumes()
    if (resumes.error) return resumes.error
    return resumes.chosen ? '' : noResume()
  }

  /** Corrects the number of applications to the nearest one that is allowed, and returns it. */
  function settleTarget(): number {
    return (target.value = clampInt(target.value, 1, MAX_VACANCIES, DEFAULT_VACANCIES))
  }

  return reactive({
    query,
    target,
    settleTarget,
    preview,
    /** The active filters as short texts. */
    chips,
    blockedBy,
    /** The reason is that the search query is empty. */
    needsQuery: computed(() => blockedBy.value === noQuery()),
    /** The reason is that the user has several resumes and has chosen none. */
    needsResume: computed(() => blockedBy.value === noResume()),
    /** The reason is a request that will be answered in a moment. */
    needsTime: computed(() => [loadingSettings(), savingModel(), loadingResumes()].includes(blockedBy.value)),
    /**
     * The start button is disabled. That is also so while the switch of the AI filter is being saved, because the run
     * would use its old value.
     */
    disabled: computed(() => page.starting || settings.aiFilter.saving || blockedBy.value !== ''),
  })
}

export type LaunchForm = ReturnType<typeof useLaunchForm>
