import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { api, ApiError } from '@shared/api'
import { useSerialPoll } from '@shared/composables/useSerialPoll'

interface Frame {
  image: string
  id: string
}

const POLL_MS = 3000

/**
 * The captcha that a run on the server waits for. Its picture changes after a while, and after a wrong answer; then
 * `attempt` goes up too. The requests for the picture also make the server wait longer, so they go on in a hidden window.
 */
export function useRunCaptcha(attempt: () => number) {
  const frame = shallowRef<Frame | null>(null)
  const loaded = ref(false)
  const answer = ref('')
  const sending = ref(false)
  const notice = ref<'frame_changed' | 'send_failed' | null>(null)
  const sent = shallowRef<{ frameId: string; attempt: number } | null>(null)
  /** The server has the answer and hasn't shown a new picture yet. */
  const checking = computed(() => sent.value?.attempt === attempt())

  const poll = useSerialPoll(
    async (signal) => {
      const { has_captcha, image_base64, frame_id } = await api.getApplyCaptcha({ signal })
      if (!signal.aborted)
        accept(has_captcha && image_base64 ? { image: image_base64, id: frame_id ?? '' } : null)
    },
    { intervalMs: POLL_MS, errorThreshold: Infinity },
  )

  function accept(next: Frame | null) {
    loaded.value = true
    if (checking.value && (!next || next.id === sent.value?.frameId)) {
      frame.value = null
      return
    }
    if (sent.value) {
      sent.value = null
    } else if (next && frame.value && next.id !== frame.value.id && answer.value.trim()) {
      answer.value = ''
      notice.value = 'frame_changed'
    }
    frame.value = next
  }

  function pollNow() {
    poll.stop()
    poll.start()
  }

  async function submit() {
    const text = answer.value.trim()
    const shown = frame.value
    if (!text || !shown || sending.value) return
    const current = attempt()
    sending.value = true
    notice.value = null
    try {
      await api.answerApplyCaptcha(text, shown.id)
      answer.value = ''
      // The picture for the next try may be here already.
      if (current === attempt()) sent.value = { frameId: shown.id, attempt: current }
      if (frame.value?.id === shown.id) frame.value = null
    } catch (error) {
      if (error instanceof ApiError && error.status === 409) {
        answer.value = ''
        notice.value = 'frame_changed'
        pollNow()
      } else {
        notice.value = 'send_failed'
      }
    } finally {
      sending.value = false
    }
  }

  poll.start()
  watch(attempt, pollNow)

  return reactive({ frame, loaded, answer, sending, notice, checking, submit })
}
