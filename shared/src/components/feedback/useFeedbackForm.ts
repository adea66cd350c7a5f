/*
 * Runs the feedback dialog over the module-level draft and delivery, so a message outlives the
 * component that shows it. Opening fixes what the message is about, attaching puts a downscaled
 * picture into the draft, and sending takes the delivery from submitting to success or error. The
 * awaits in between are guarded twice: by `latest`, which discarding and a change of session
 * cancel, and by comparing session epochs. The outcome appears in the dialog while it is open and
 * otherwise in a toast.
 */
import { computed, onScopeDispose, readonly, ref, watch } from 'vue'
import { api } from '@shared/api'
import { useFeedback } from '@shared/composables/useFeedback'
import { useLatest } from '@shared/composables/useLatest'
import { useTelegramLinkSuggestion } from '@shared/composables/useTelegramLinkSuggestion'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { downscaleImage, SCREENSHOT_SOURCE_MAX } from '@shared/lib/downscaleImage'
import { failureText } from '@shared/lib/failureText'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { clearFeedbackDraft, feedbackDelivery, feedbackDraft } from './feedbackDraft'
import { newFeedbackRequestId } from './feedbackRequestId'

const CLOSE_AFTER_SUCCESS_MS = 4000

/** The state and actions of the feedback dialog. */
export function useFeedbackForm(ownSource: () => string) {
  const shared = useFeedback()
  const toast = useToast()
  const latest = useLatest(sessionEpoch)

  // The dialog is open if either this instance or the shared state says so, hence `close` has to
  // reset both.
  const openedHere = ref(false)
  const isOpen = computed(() => openedHere.value || shared.isOpen.value)
  const processing = ref(false)
  let closing: ReturnType<typeof setTimeout> | undefined

  const { shouldSuggestTelegramLink } = useTelegramLinkSuggestion(isOpen)

  const hasDraft = computed(() => feedbackDraft.message !== '' || feedbackDraft.screenshot !== null)
  // Success locks too, until the next opening makes the status idle again.
  const locked = computed(() => ['submitting', 'success'].includes(feedbackDelivery.status))
  const canSend = computed(() => feedbackDraft.message.trim() !== '' && !locked.value && !processing.value)
  const source = computed(() => feedbackDraft.source ?? shared.requestedSource.value ?? ownSource())
  const context = computed(() => feedbackDraft.context ?? shared.requestedContext.value)

  function begin(): void {
    // A kept draft also keeps its source and context.
    if (!hasDraft.value) {
      feedbackDraft.source = shared.requestedSource.value ?? ownSource()
      feedbackDraft.context = shared.requestedContext.value && { ...shared.requestedContext.value }
    }
    // A running or failed delivery is still shown after reopening, with its error. A success or a
    // refused file is forgotten.
    if (feedbackDelivery.status !== 'submitting' && feedbackDelivery.status !== 'error') {
      feedbackDelivery.status = 'idle'
      feedbackDelivery.errorText = ''
    }
  }
  // `immediate` covers a dialog that is open already when the form is set up. Closing also drops
  // the pending automatic close, which could otherwise shut a dialog reopened within the four
  // seconds.
  watch(isOpen, (open) => (open ? begin() : clearTimeout(closing)), { immediate: true, flush: 'sync' })

  /** A message that is being sent goes on; a toast then shows the outcome. */
  function close(): void {
    openedHere.value = false
    shared.close()
  }

  async function attach(file: File | undefined): Promise<void> {
    if (!file || processing.value || locked.value) return
    if (!file.type.startsWith('image/')) return refuse(t('Приложить можно только картинку'))
    if (file.size > SCREENSHOT_SOURCE_MAX) return refuse(t('Файл слишком большой (максимум 15 МБ)'))
    processing.value = true
    feedbackDelivery.errorText = ''
    const isCurrent = latest.capture()
    // A failed conversion becomes null, so it ends in the refusal below and not in a rejected
    // promise.
    const picture = await downscaleImage(file).catch(() => null)
    // Whoever cancels also resets `processing`, so an outdated call leaves it alone: by now it may
    // belong to a newer picture.
    if (!isCurrent()) return
    processing.value = false
    if (picture) {
      feedbackDraft.screenshot = picture
      return
    }
    refuse(t('Не удалось обработать картинку. Выбери JPEG, PNG или WebP до 5 МБ — текст обращения сохранён.'))
  }

  function refuse(text: string): void {
    feedbackDelivery.errorText = text
  }

  async function send(): Promise<void> {
    if (!canSend.value) return
    const isCurrent = latest.capture()
    // The epoch decides whether the outcome still concerns this session; `isCurrent` decides just
    // about the automatic close.
    const session = sessionEpoch.value
    const { message, screenshot } = feedbackDraft
    feedbackDelivery.status = 'submitting'
    feedbackDelivery.errorText = ''
    const body = {
      source: source.value,
      message: message.trim(),
      ...(context.value && { context: context.value }),
      ...(screenshot && { screenshot }),
    }
    try {
      // The snapshot is taken before the id joins the body, so an unchanged retry yields the same
      // JSON and thus the same id.
      await api.submitFeedback({ ...body, request_id: requestIdFor(JSON.stringify(body)) })
    } catch (error) {
      if (session === sessionEpoch.value) fail(error)
      return
    }
    if (session !== sessionEpoch.value) return
    // What was sent is emptied, but a text or picture that differs from it by now stays in the
    // draft.
    if (feedbackDraft.message === message) feedbackDraft.message = ''
    if (feedbackDraft.screenshot === screenshot) feedbackDraft.screenshot = null
    // Without the old id, the same text sent again later counts as a new message.
    Object.assign(feedbackDelivery, { status: 'success', requestId: null, requestSnapshot: null })
    if (!isOpen.value) toast.success(t('Обращение отправлено'))
    else if (isCurrent() && !shouldSuggestTelegramLink.value) {
      // Asked again when the timer fires, since a discard or a new session may fall into the wait.
      closing = setTimeout(() => isCurrent() && close(), CLOSE_AFTER_SUCCESS_MS)
    }
  }

  // Leaves the request id and its snapshot in place for the retry.
  function fail(error: unknown): void {
    const text = failureText(error, t('Не удалось отправить отзыв'))
    feedbackDelivery.status = 'error'
    feedbackDelivery.errorText = text
    if (isOpen.value) return
    // The toast's sentence brings its own full stop, so a reason ending in one would show two.
    const reason = text.replace(/\.$/, '')
    toast.error(t('Обращение не отправлено: {p0}. Текст сохранён — отправь ещё раз.', { p0: reason }))
  }

  function discard(): void {
    latest.cancel()
    processing.value = false
    clearFeedbackDraft()
  }

  watch(
    sessionEpoch,
    () => {
      latest.cancel()
      processing.value = false
      // After the epoch has changed, `send` returns without setting a status. Left at
      // "submitting", the form would stay locked.
      if (feedbackDelivery.status === 'submitting') feedbackDelivery.status = 'idle'
      close()
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    clearTimeout(closing)
    // A message that is still being sent then shows its outcome in a toast.
    openedHere.value = false
  })

  return {
    draft: feedbackDraft,
    delivery: readonly(feedbackDelivery),
    source,
    isOpen,
    open: () => (openedHere.value = true),
    close,
    hasDraft,
    locked,
    canSend,
    processing: readonly(processing),
    suggestsTelegram: shouldSuggestTelegramLink,
    attach,
    refuse,
    send,
    discard,
  }
}

/** Returns the last request's id when the body is the same, else a new one. */
function requestIdFor(snapshot: string): string {
  // A different picture, source or context makes a new id just as an edited text does.
  if (!feedbackDelivery.requestId || feedbackDelivery.requestSnapshot !== snapshot) {
    feedbackDelivery.requestId = newFeedbackRequestId()
    feedbackDelivery.requestSnapshot = snapshot
  }
  return feedbackDelivery.requestId
}
