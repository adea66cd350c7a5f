import { reactive } from 'vue'
import { api } from '@shared/api'
import type { useLatest } from '@shared/composables/useLatest'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { failureText } from '@shared/lib/failureText'
import { type HhLoginState, say } from './loginState'

const POLL = { intervalMs: 2000, immediate: false, deadlineMs: 300_000, errorThreshold: 8 }

/**
 * While a request waits on the board's pages, a captcha may come up there. The service solves it by itself, and the
 * user may be quicker: the wizard then shows the picture until it is gone from the board.
 */
export function useBoardCaptcha(state: HhLoginState, flow: ReturnType<typeof useLatest>) {
  const captcha = reactive({
    /** Base64 of a PNG. */
    image: null as string | null,
    /** The picture has taken another one's place. */
    renewed: false,
    answer: '',
    sending: false,
    /** Explains why the wizard went on without the user's answer. */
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

  /** For a new flow, which an answer still on its way does not concern. */
  function reset() {
    stop()
    captcha.sending = false
  }

  async function send() {
    const answer = captcha.answer.trim()
    if (!answer || captcha.sending) return
    const isCurrent = flow.capture()
    // The request that met the captcha may be answered first, and lead elsewhere.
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
