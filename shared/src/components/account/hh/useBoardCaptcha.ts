import { reactive } from 'vue'
import { api } from '@shared/api'
import type { useLatest } from '@shared/composables/useLatest'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { failureText } from '@shared/lib/failureText'
import { type HhLoginState, say } from './loginState'

const POLL = { intervalMs: 2000, immediate: false, deadlineMs: 300_000, errorThreshold: 8 }

/**
 * Shows the captcha that hh.ru may ask for while a request of the sign-in is running. The service tries to solve it
 * too, so the picture is shown only as long as hh.ru shows it.
 */
export function useBoardCaptcha(state: HhLoginState, flow: ReturnType<typeof useLatest>) {
  const captcha = reactive({
    /** The picture, as the base64 text of a PNG. */
    image: null as string | null,
    /** The picture has replaced an earlier one. */
    renewed: false,
    answer: '',
    sending: false,
    /** Tells the user that the typed answer is no longer needed. */
    note: '',
  })

  const poll = useSerialPoll(async (signal) => {
    const { has_captcha: shown, image_base64: image } = await api.hhLoginCaptchaScreenshot({ signal })
    if (signal.aborted) return
    if (shown && image) show(image)
    else if (state.step === 'captcha_manual' && !captcha.sending) leaveToService()
  }, POLL)

  function show(image: string) {
    if (image !== captcha.image) {
      captcha.renewed = Boolean(captcha.image)
      captcha.image = image
    }
    if (state.step !== 'submitting' && state.step !== 'captcha_auto') return
    state.step = 'captcha_manual'
    captcha.note = ''
  }

  function leaveToService() {
    const typed = captcha.answer.trim()
    captcha.note = typed ? 'Твой ответ не понадобился — HH сменил капчу, решаем её автоматически.' : ''
    forgetPicture()
    state.problem = null
    state.step = 'captcha_auto'
  }

  function forgetPicture() {
    Object.assign(captcha, { image: null, renewed: false, answer: '' })
  }

  function stop() {
    poll.stop()
    forgetPicture()
    captcha.note = ''
  }

  function watch() {
    stop()
    poll.start()
  }

  /** For a new sign-in: also stops waiting for an answer that is being sent. */
  function reset() {
    stop()
    captcha.sending = false
  }

  async function send() {
    const answer = captcha.answer.trim()
    if (!answer || captcha.sending) return
    const isCurrent = flow.capture()
    // The request that was waiting for the captcha may end first and change the step.
    const isAsked = () => isCurrent() && state.step === 'captcha_manual'
    state.problem = null
    captcha.sending = true
    try {
      await api.hhLoginCaptchaSubmit(answer)
      if (!isAsked()) return
      forgetPicture()
      state.step = 'captcha_auto'
    } catch (error) {
      if (isAsked()) say(state, failureText(error, 'Не удалось отправить ответ'))
    } finally {
      if (isCurrent()) captcha.sending = false
    }
  }

  return { captcha, watch, stop, reset, send }
}
