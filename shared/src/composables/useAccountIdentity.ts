import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { LocationQuery } from 'vue-router'
import { type AccountIdentity, api, type LinkedProvider, type SignInProvider } from '@shared/api'
import { t } from '@shared/i18n'
import { refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { failureText } from '@shared/lib/failureText'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { openExternalUrl } from '@shared/utils/externalLinks'
import { useLatest } from './useLatest'

/** Asked whenever it is shown, so that it follows the interface language. */
type Message = () => string

/** Names for the time before the service's own list has come. */
const KNOWN_PROVIDER_NAMES = new Map<string, Message>([['yandex', () => t('Яндекс')]])

const unavailable = () => t('Сервис входа временно недоступен. Повторите привязку через минуту.')
/** Why a provider's page sent the user back without a link. */
const RETURN_ERRORS = new Map<string, Message>([
  ['provider_already_linked', () => t('Этот аккаунт уже привязан к другому пользователю')],
  ['auth_required', () => t('Необходимо авторизоваться')],
  ['provider_unavailable', unavailable],
  ['token_exchange_failed', unavailable],
  ['userinfo_failed', unavailable],
  ['access_denied', () => t('Привязка отменена.')],
])

/** In which the system's browser comes up, if it does. */
const BROWSER_START_MS = 5000

interface Options {
  /** An unlink has left the data with Telegram: the signed-in account shows somebody else's from now on. */
  onOwnerChanged?: () => Promise<unknown>
}

/** Who is signed in, and what else the account is reached by: sign-in providers and Telegram. */
export function useAccountIdentity({ onOwnerChanged }: Options = {}) {
  const account = shallowRef<AccountIdentity | null>(null)
  const identityKnown = ref(false)
  const identityLoading = ref(false)
  const linkedProviders = shallowRef<readonly LinkedProvider[]>([])
  const availableProviders = shallowRef<readonly SignInProvider[]>([])
  const enabledProviders = computed(() => availableProviders.value.filter(({ enabled }) => enabled))
  const error = shallowRef<Message | null>(null)
  const latestLoad = useLatest()
  const latestLink = useLatest()

  /** An earlier error stays on screen: clear it before a retry. */
  async function load(): Promise<void> {
    const isCurrent = latestLoad.begin()
    /** Each answer counts by itself; null stands for one that failed. */
    const read = <T>(answer: Promise<T>, take: (value: T | null) => void) =>
      answer
        .catch(() => null)
        .then((value) => {
          if (isCurrent()) take(value)
        })
    identityLoading.value = true
    await Promise.all([
      read(api.authMe(), takeIdentity),
      read(api.linkedProviders(), takeLinked),
      read(api.authProviders(), (answer) => {
        if (answer) availableProviders.value = answer.providers ?? []
      }),
    ])
  }

  function takeIdentity(me: AccountIdentity | null): void {
    identityLoading.value = false
    identityKnown.value = me !== null
    if (me) account.value = me
    else error.value = () => t('Не удалось загрузить данные профиля. Проверь соединение и обнови страницу.')
  }

  function takeLinked(answer: { linked?: LinkedProvider[] } | null): void {
    if (answer) linkedProviders.value = answer.linked ?? []
  }

  // ── Sign-in providers ──

  const linkSuccess = shallowRef<Message | null>(null)
  const linkError = shallowRef<Message | null>(null)
  const linkingProvider = ref('')
  /** Whose page was opened last: its outcome is known only to the service. */
  let openedProvider = ''
  let browserStart: ReturnType<typeof setTimeout> | undefined

  const isProviderLinked = (id: string) => linkedProviders.value.some(({ provider }) => provider === id)

  function providerName(id: string): string {
    const offered = availableProviders.value.find((provider) => provider.id === id)?.name
    return offered ? t(offered) : (KNOWN_PROVIDER_NAMES.get(id)?.() ?? id)
  }

  const isProviderKnown = (id: string) =>
    KNOWN_PROVIDER_NAMES.has(id) || availableProviders.value.some((provider) => provider.id === id)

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
      // Whoever has left the page meanwhile is not torn away to the browser.
      if (!isCurrent()) return
      if (!openExternalUrl(auth_url)) throw new Error()
      openedProvider = id
      // A browser that doesn't come up leaves the focus here, and no return would free the buttons.
      browserStart = setTimeout(() => {
        if (document.hasFocus()) onFocus()
      }, BROWSER_START_MS)
    } catch (failure) {
      linkError.value = () => failureText(failure, t('Не удалось начать привязку. Попробуй ещё раз.'))
      linkingProvider.value = ''
    }
  }

  /** The user is back from the browser, maybe with a new link, maybe only for a moment. */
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

  /** Takes the outcome out of the address by which a provider's page led back; tells whether it held one. */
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

  /** Asks first, and before that looks whether the unlink would stop a run on the server. */
  async function unlinkTelegram(): Promise<void> {
    if (unlinkBusy.value || unlinkStatusChecking.value) return
    unlinkStatusChecking.value = true
    unlinkStatusKnown.value = await refreshApplyStatusNow()
    unlinkStatusChecking.value = false
    showUnlinkConfirm.value = true
  }

  async function doUnlinkTelegram(): Promise<void> {
    showUnlinkConfirm.value = false
    unlinkBusy.value = true
    try {
      const { kept } = await api.telegramUnlink()
      if (account.value) account.value = { ...account.value, telegram_id: null }
      if (kept === 'telegram') await changeOwner()
    } catch (failure) {
      error.value = () => failureText(failure, t('Ошибка отвязки'))
    } finally {
      unlinkBusy.value = false
    }
  }

  async function changeOwner(): Promise<void> {
    resetServerQueries()
    await onOwnerChanged?.()
    takeLinked(await api.linkedProviders().catch(() => null))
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
    load,
    /** What went wrong last, until it is put away. */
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
