import { computed, reactive, readonly, ref, watch } from 'vue'
import type { ResumeBuilderRun } from '@shared/api'
import { useReplacedText } from '@shared/composables/useReplacedText'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

export const ANSWER_MAX = 4000
/** From this length on, the answer's length is shown. */
const LONG_ANSWER = ANSWER_MAX * 0.8

/** The user's answers, by the part of the resume that the question was about. */
export type Notes = Readonly<Record<string, readonly string[]>>

/** What each question asked in this window was about. The server doesn't say it when an interview is reopened. */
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

/** The answer that the user is typing, and those that were sent. */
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

  /** Returns true when the answer was accepted. Otherwise it stays in the field. */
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

  /** Asks for the draft. What stands in the field is sent before. */
  async function finish(): Promise<void> {
    if (length.value && !(await send())) return
    if (builder.phase === 'chat') await builder.finish()
  }

  /** Puts the AI's answer into the field, unless the user has typed meanwhile. */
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
