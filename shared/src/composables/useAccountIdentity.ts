import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { LocationQuery } from 'vue-router'
import { type AccountIdentity, api } from '@shared/api'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import { refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { openExternalUrl } from '@shared/utils/externalLinks'
import { useLatest } from './useLatest'
import { useLoad } from './useLoad'
import { rememberTelegram } from './useTelegramLinkSuggestion'

/** A function, so that the text follows the interface language. */
type Message = () => string

/** Names to show until the service's list has loaded. */
const KNOWN_PROVIDER_NAMES = new Map<string, Message>([['yandex', () => t('Яндекс')]])

const unavailable = () => t('Сервис входа временно недоступен. Повторите привязку через минуту.')
/** Messages for the error codes in the address after a failed link. */
const RETURN_ERRORS = new Map<string, Message>([
  ['provider_already_linked', () => t('Этот аккаунт уже привязан к другому пользователю')],
  ['auth_required', () => t('Необходимо авторизоваться')],
  ['provider_unavailable', unavailable],
  ['token_exchange_failed', unavailable],
  ['userinfo_failed', unavailable],
  ['access_denied', () => t('Привязка отменена.')],
])

/** The browser should have opened after this time. */
const BROWSER_START_MS = 5000

interface Options {
  /** Called when the data went with Telegram after unlinking: this window now belongs to another account. */
  onOwnerChanged?: () => Promise<unknown>
}

async function readProviders() {
  const [{ providers }, { linked }] = await Promise.all([api.authProviders(), api.linkedProviders()])
  return { offered: providers ?? [], linked: new Set(linked?.map(({ provider }) => provider)) }
}

/** The signed-in user, and the sign-in providers and Telegram account that are linked. */
export function useAccountIdentity({ onOwnerChanged }: Options = {}) {
  const account = shallowRef<AccountIdentity | null>(null)
  const identityKnown = ref(false)
  const identityLoading = ref(false)
  const providers = useLoad(readProviders, (failure) =>
    failureText(failure, t('Не удалось загрузить способы входа.')),
  )
  const enabledProviders = computed(() => providers.data?.offered.filter(({ enabled }) => enabled) ?? [])
  const error = shallowRef<Message | null>(null)
  const latestLoad = useLatest()
  const latestLink = useLatest()

  /** Doesn't clear an earlier error: call `closeProblem` before a retry. */
  async function load(): Promise<void> {
    await Promise.all([loadIdentity(), providers.refresh({ tellFailure: true })])
  }

  async function loadIdentity(): Promise<void> {
    const isCurrent = latestLoad.begin()
    identityLoading.value = true
    const me = await api.authMe().catch(() => null)
    if (!isCurrent()) return
    identityLoading.value = false
    identityKnown.value = me !== null
    if (me) account.value = me
    else error.value = () => t('Не удалось загрузить данные профиля. Проверь соединение и обнови страницу.')
  }

  useReconnect(() => {
    if (identityKnown.value || !error.value) return
    error.value = null
    void loadIdentity()
  })

  // ── Sign-in providers ──

  const linkSuccess = shallowRef<Message | null>(null)
  const linkError = shallowRef<Message | null>(null)
  const linkingProvider = ref('')
  /** The provider whose page was opened last. Only the service knows whether the user linked it there. */
  let openedProvider = ''
  let browserStart: ReturnType<typeof setTimeout> | undefined

  const isProviderLinked = (id: string) => providers.data?.linked.has(id) === true

  function providerName(id: string): string {
    const offered = providers.data?.offered.find((provider) => provider.id === id)?.name
    return offered ? t(offered) : (KNOWN_PROVIDER_NAMES.get(id)?.() ?? id)
  }

  const isProviderKnown = (id: string) =>
    KNOWN_PROVIDER_NAMES.has(id) || providers.data?.offered.some((provider) => provider.id === id)

  function tellLinked(id: string): void {
    linkSuccess.value = () => t('{p0} привязан', { p0: providerName(id) })
  }

  /** Opens the provider's page in the system's browser. */
  async function linkProvider(id: string): Promise<void> {
    if (linkingProvider.value) return
    linkingProvider.value = id
    linkError.value = null
    const isCurrent = latestLink.begin()
    try {
      const { auth_url } = await api.oauthLinkStart(id)
      // The user has left the page: don't open the browser any more.
      if (!isCurrent()) return
      if (!openExternalUrl(auth_url)) throw new Error()
      openedProvider = id
      // If no browser opens, the window keeps the focus. Without this, the buttons would stay disabled.
      browserStart = setTimeout(() => {
        if (document.hasFocus()) onFocus()
      }, BROWSER_START_MS)
    } catch (failure) {
      linkError.value = () => failureText(failure, t('Не удалось начать привязку. Попробуй ещё раз.'))
      linkingProvider.value = ''
    }
  }

  /** The user has returned from the browser, possibly before linking anything. */
  async function comeBack(): Promise<void> {
    const id = openedProvider
    if (!id) return
    clearTimeout(browserStart)
    linkingProvider.value = ''
    await load()
    if (openedProvider !== id || !isProviderLinked(id)) return
    openedProvider = ''
    tellLinked(id)
  }

  const onFocus = () => void comeBack()
  window.addEventListener('focus', onFocus)
  onScopeDispose(() => {
    window.removeEventListener('focus', onFocus)
    clearTimeout(browserStart)
  })

  /** Shows the result that a provider's page has put into the address. Returns false when there is none. */
  function applyOAuthReturnQuery({ linked, error: problem }: LocationQuery): boolean {
    if (linked && typeof linked === 'string') {
      if (isProviderKnown(linked)) tellLinked(linked)
    } else if (problem && typeof problem === 'string') {
      linkError.value =
        RETURN_ERRORS.get(problem) ?? (() => t('Не удалось привязать аккаунт. Попробуйте ещё раз.'))
    }
    return Boolean(linked || problem)
  }

  // ── Telegram ──

  const unlinkBusy = ref(false)
  const unlinkStatusChecking = ref(false)
  const unlinkStatusKnown = ref(true)
  const showUnlinkConfirm = ref(false)

  /** Opens the confirmation. Before that it checks for a run on the server, which unlinking would stop. */
  async function unlinkTelegram(): Promise<void> {
    if (unlinkBusy.value || unlinkStatusChecking.value) return
    unlinkStatusChecking.value = true
    unlinkStatusKnown.value = await refreshApplyStatusNow()
    unlinkStatusChecking.value = false
    showUnlinkConfirm.value = true
  }

  async function doUnlinkTelegram(): Promise<void> {
    showUnlinkConfirm.value = false
    closeProblem()
    unlinkBusy.value = true
    try {
      const ownerChanged = await sendUnlink()
      rememberTelegram(false)
      if (account.value) account.value = { ...account.value, telegram_id: null }
      if (ownerChanged) await changeOwner()
    } catch (failure) {
      error.value = () => failureText(failure, t('Ошибка отвязки'))
    } finally {
      unlinkBusy.value = false
    }
  }

  /** Returns whether this window now shows another account. */
  async function sendUnlink(): Promise<boolean> {
    const before = account.value?.user_id
    try {
      return (await api.telegramUnlink()).kept === 'telegram'
    } catch (failure) {
      const me = isAnswerLost(failure) ? await api.authMe().catch(() => null) : null
      if (!me || me.telegram_id) throw failure
      return me.user_id !== before
    }
  }

  async function changeOwner(): Promise<void> {
    resetServerQueries()
    await onOwnerChanged?.()
    await providers.refresh({ tellFailure: true })
  }

  function closeProblem(): void {
    linkError.value = null
    error.value = null
  }

  return reactive({
    userName: computed(() => account.value?.username || null),
    accountEmail: computed(() => account.value?.email || null),
    telegramLinked: computed(() => Boolean(account.value?.telegram_id)),
    identityKnown,
    identityLoading,
    enabledProviders,
    /** Why it isn't known which sign-ins there are, and which of them are linked. */
    providersError: computed(() => providers.error),
    reloadProviders: () => providers.refresh({ tellFailure: true }),
    load,
    /** The latest error, until the user closes it. */
    problem: computed(() => linkError.value ?? error.value),
    closeProblem,

    linkSuccess,
    closeSuccess: () => (linkSuccess.value = null),
    linkingProvider,
    isProviderLinked,
    providerName,
    linkProvider,
    applyOAuthReturnQuery,

    unlinkBusy,
    unlinkStatusChecking,
    unlinkStatusKnown,
    showUnlinkConfirm,
    cancelUnlink: () => (showUnlinkConfirm.value = false),
    unlinkWarning: computed(() =>
      t(
        'После отвязки отклики и настройки останутся в этом аккаунте, а в Telegram-боте ты начнёшь с чистого листа.',
      ),
    ),
    unlinkTelegram,
    doUnlinkTelegram,
  })
}
