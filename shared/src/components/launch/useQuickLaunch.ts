/*
 * Starts a run from a saved query, with a confirmation in between. `ask` holds the chosen query,
 * `question` words it for the user, and `confirm` stores the exclusions and then has the server
 * run the query by its id. A successful start is handed to `start.follow`, a refusal over the HH
 * limit to `start.applyHhLimitResponse`, and other failures are told through the page.
 * `page.starting` is set for the whole attempt, which keeps a second start from overlapping it.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import { api, type SavedQuery } from '@shared/api'
import { storeExclusions } from '@shared/components/filters/useCompanyBlacklist'
import { useSavedQueries } from '@shared/composables/useSavedQueries'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { describeRadarGeography } from '@shared/lib/radarGeography'
import { startServerRun } from '@shared/lib/startServerRun'
import { pluralRu } from '@shared/utils/pluralRu'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { type LaunchState, tellStartFailure } from './launchState'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchSettings } from './useLaunchSettings'
import type { LaunchStart } from './useLaunchStart'

/**
 * These texts take precedence over the server's message, which is used for codes that have no
 * entry here.
 */
const REFUSALS: Words = {
  already_active: () => t('Автоотклик уже запущен или в очереди — дождись завершения.'),
  no_session: () => hhMissingText(`${t('Сначала подключите аккаунт')} ${HH_SITE}`),
  not_found: () => t('Запуск не найден — обнови страницу.'),
}

interface Parts {
  page: LaunchState
  account: LaunchAccount
  settings: LaunchSettings
  start: LaunchStart
}

/** The user's saved queries. Each can start a run after a confirmation. */
export function useQuickLaunch({ page, account, settings, start }: Parts) {
  const saved = useSavedQueries()
  /** The query for which the user is being asked to confirm the start. */
  const asked = shallowRef<SavedQuery | null>(null)
  const blocked = computed(
    () => page.taskActive || page.starting || account.paused || settings.aiFilter.saving,
  )

  // A question left from the former generation must not be confirmed in the new one.
  watch(
    () => page.generation,
    () => (asked.value = null),
  )
  watch(
    () => page.taskActive,
    (active) => {
      if (!active) void saved.refresh()
    },
  )

  // After «до» the noun stands in the genitive, so two of its three plural forms are the same.
  const question = computed(() => {
    if (!asked.value) return ''
    const { name, search_query, target_vacancies: target, filter_area_codes } = asked.value
    return t('«{p0}» — до {p1} {p4} по запросу «{p2}». География: {p3}.', {
      p0: name,
      p1: target,
      p2: search_query,
      p3: describeRadarGeography(filter_area_codes),
      p4: pluralRu(target, t('отклика'), t('откликов'), t('откликов')),
    })
  })

  function ask(query: SavedQuery): void {
    if (!blocked.value) asked.value = query
  }

  /** Returns why the AI can't write cover letters now; empty if it can. */
  function modelProblem(): string {
    // The model matters only when the AI writes the letters; in other modes its errors don't hold
    // up a start.
    const { controller, model } = settings
    if (controller.state.coverLetterMode !== 'ai') return ''
    if (model.saving) return 'Сохраняем выбранную модель'
    return model.error && 'Повтори выбор модели перед запуском'
  }

  async function confirm(): Promise<void> {
    const query = asked.value
    // Cleared before anything else, so the question closes whatever the outcome and a second click
    // finds no query.
    asked.value = null
    // Checked again, because a run or a pause may have begun since `ask`.
    if (!query || blocked.value) return
    // An empty result also clears the error of an earlier attempt.
    page.error = modelProblem()
    if (page.error) return
    page.starting = true
    try {
      // Must finish before the run is requested: a refusal jumps to the catch, and nothing is
      // started.
      const refusal = await storeExclusions()
      if (refusal) throw new Error(refusal)
      const answer = await startServerRun(() => api.runRadarNow(query.id))
      if (!answer) start.follow(query.search_query)
      else if (!start.applyHhLimitResponse(answer, 'pinned')) {
        const code = apiErrorCode(answer) ?? ''
        const text = wordsOf(REFUSALS, code) ?? (answer.message || operationErrorText(code))
        tellStartFailure(page, text ?? '')
      }
    } catch (failure) {
      tellStartFailure(page, failureText(failure, ''), failure)
    } finally {
      page.starting = false
    }
  }

  async function remove({ id }: SavedQuery): Promise<void> {
    // Remembered so that a failure arriving after the generation has changed isn't shown on the
    // page.
    const { generation } = page
    await saved.remove(id).catch(() => {
      if (generation === page.generation) page.error = 'Не удалось удалить'
    })
  }

  return reactive({
    queries: computed(() => saved.items),
    loading: computed(() => saved.loading),
    /** The error message if the queries could not be loaded. */
    loadError: computed(() => saved.error),
    load: saved.load,
    asked,
    question,
    blocked,
    ask,
    cancel: () => (asked.value = null),
    confirm,
    remove,
  })
}

export type QuickLaunch = ReturnType<typeof useQuickLaunch>
