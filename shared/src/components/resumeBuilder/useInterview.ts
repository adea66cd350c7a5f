import { computed, reactive, readonly, ref, watch } from 'vue'
import type { ResumeBuilderRun } from '@shared/api'
import { useReplacedText } from '@shared/composables/useReplacedText'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

export const ANSWER_MAX = 4000
/** The number of characters is shown for answers that are longer than this. */
const LONG_ANSWER = ANSWER_MAX * 0.8

/** The user's answers, grouped by the section of the resume that the question was about. */
export type Notes = Readonly<Record<string, readonly string[]>>

/**
 * The section of the resume that each question was about. Only known for questions asked since the window was opened:
 * the server doesn't repeat it when an interview is opened again.
 */
const subjects = new Map<string, string>()
const subjectOf = (question: string) => subjects.get(question) ?? 'about'

function notesOf(run: ResumeBuilderRun | null): Notes {
  const notes: Record<string, string[]> = {}
  let field = 'about'
  for (const { role, text } of run?.transcript ?? []) {
    if (role === 'assistant') field = subjectOf(text)
    else if (role === 'user') (notes[field] ??= []).push(text)
  }
  return notes
}

/** The user's part of the interview: the answer that they are typing, and those that they have sent. */
export function useInterview(builder: ResumeBuilder) {
  const answer = ref('')
  const { restorable, replace, restore } = useReplacedText(
    () => answer.value,
    (text) => (answer.value = text),
  )
  const notes = ref<Notes>({})
  const length = computed(() => answer.value.trim().length)
  const isTooLong = computed(() => length.value > ANSWER_MAX)
  const tooLong = () => t('Ответ длиннее {p0} символов — сократи его, чтобы отправить.', { p0: ANSWER_MAX })
  watch(isTooLong, () => {
    if (builder.error === tooLong()) builder.error = ''
  })

  watch(
    () => builder.question,
    (question) => question?.text && question.field && subjects.set(question.text, question.field),
  )
  watch(
    () => builder.runId,
    () => (notes.value = notesOf(builder.run)),
  )

  /** Sends the answer. Returns false if that failed; the answer then stays in the field. */
  async function send(): Promise<boolean> {
    const text = answer.value.trim()
    if (!text || builder.busy) return false
    if (isTooLong.value) {
      builder.error = tooLong()
      return false
    }
    const field = subjectOf(builder.question?.text ?? '')
    if (!(await builder.answer(text))) return false
    answer.value = ''
    notes.value = { ...notes.value, [field]: [...(notes.value[field] ?? []), text] }
    return true
  }

  /** Sends the text in the field, if there is one, and then asks the AI to write the draft. */
  async function finish(): Promise<void> {
    if (length.value && !(await send())) return
    if (builder.phase === 'chat') await builder.finish()
  }

  /** Lets the AI write an answer. It is dropped if the user has changed the field meanwhile. */
  async function suggest(): Promise<void> {
    const { question } = builder
    const before = answer.value
    const text = await builder.suggest({ target: 'answer', question: question?.text ?? '' })
    if (!text || builder.question !== question) return
    if (answer.value !== before) {
      useToast().info(t('Поле изменилось, пока AI думал, — твой текст остался.'))
      return
    }
    replace(text)
  }

  return reactive({
    answer,
    notes: readonly(notes),
    length,
    isLong: computed(() => length.value > LONG_ANSWER),
    isTooLong,
    send,
    finish,
    suggest,
    restorable,
    restore,
  })
}
