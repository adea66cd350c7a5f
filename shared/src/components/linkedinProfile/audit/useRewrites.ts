import { computed, type Ref, ref, watch } from 'vue'
import { api, type LinkedInSection } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import type { LinkedInProfileApplyRequest } from '@shared/lib/profileTools'
import { rewriteErrorText } from './auditErrors'
import { type Answers, QUESTIONS, rewriteContext } from './questions'
import { fits, normalizeSkills, SECTIONS, type TextSection } from './sectionLimits'

type BySection<T> = Partial<Record<LinkedInSection, T>>

/**
 * New texts for the sections of a profile, and which of them the user has confirmed. They belong to the profile and the
 * answers from which they were written: when one of these changes, all of them are dropped.
 */
export function useRewrites(
  profileText: Readonly<Ref<string>>,
  focusKeywords: () => string[],
  writing: Readonly<Ref<boolean>>,
) {
  const toast = useToast()
  const latest = useLatest()

  const open = ref(false)
  const step = ref(0)
  const answers = ref<Answers>({})
  const question = computed(() => QUESTIONS[step.value] ?? QUESTIONS[0]!)
  const context = computed(() => rewriteContext(profileText.value, answers.value))

  /** For skills, the list itself. */
  const variants = ref<BySection<string[]>>({})
  const chosen = ref<Partial<Record<TextSection, string>>>({})
  const rewriting = ref<LinkedInSection | null>(null)
  const generating = ref(false)
  /** One section failed, so those after it were not asked for. */
  const isCutShort = ref(false)
  /** Each confirmation holds what was confirmed, as JSON. */
  const confirmations = ref<BySection<string>>({})
  /** Sections on LinkedIn already, although the rest of the same request failed. */
  const written = ref<string[]>([])
  /** What went wrong when the profile was written. */
  const error = ref('')

  const missing = computed(() => SECTIONS.filter((section) => !variants.value[section]?.length))
  const hasPreview = computed(() => missing.value.length < SECTIONS.length)
  const busy = computed(() => generating.value || rewriting.value !== null || writing.value)
  const valueOf = (section: LinkedInSection) =>
    section === 'skills' ? (variants.value.skills ?? []) : (chosen.value[section] ?? '')
  const isTooLong = (section: LinkedInSection) =>
    section !== 'skills' && !fits(section, chosen.value[section] ?? '')
  const fingerprint = (section: LinkedInSection) => JSON.stringify([context.value, valueOf(section)])
  const isConfirmed = (section: LinkedInSection) =>
    !isTooLong(section) && confirmations.value[section] === fingerprint(section)
  const confirmed = computed(() => SECTIONS.filter(isConfirmed))

  const texts = (context: string) => ({
    context,
    variants: variants.value,
    chosen: chosen.value,
    isCutShort: isCutShort.value || generating.value,
  })
  function show(kept: ReturnType<typeof texts>): void {
    variants.value = kept.variants
    chosen.value = kept.chosen
    isCutShort.value = kept.isCutShort
  }
  /** The texts for the answers before the last change: the user may take it back. */
  let former: ReturnType<typeof texts> | null = null

  /** Drops all new texts. Those that are still being written are ignored. */
  function drop(): void {
    latest.cancel()
    variants.value = {}
    chosen.value = {}
    confirmations.value = {}
    written.value = []
    rewriting.value = null
    generating.value = false
    isCutShort.value = false
    error.value = ''
    former = null
  }

  const hasAnswers = computed(() => Object.values(answers.value).some((answer) => answer.trim()))

  function forgetAnswers(): void {
    answers.value = {}
    open.value = false
    step.value = 0
  }

  // At once, so that nothing is confirmed or sent in between.
  watch(
    context,
    (now, before) => {
      const kept = hasPreview.value ? texts(before) : former
      drop()
      if (kept?.context === now) show(kept)
      else former = kept
    },
    { flush: 'sync' },
  )
  watch(profileText, forgetAnswers, { flush: 'sync' })

  function setAnswer(text: string): void {
    answers.value[question.value.value] = text
  }

  function goTo(place: number): void {
    step.value = place
  }

  /** The section gets another text: what was said of the former one no longer holds. */
  function lapse(section: LinkedInSection): void {
    delete confirmations.value[section]
    written.value = written.value.filter((key) => key !== section)
  }

  function choose(section: TextSection, variant: string): void {
    if (chosen.value[section] === variant) return
    lapse(section)
    chosen.value[section] = variant
  }

  function confirm(section: LinkedInSection, yes: boolean): void {
    if (yes && valueOf(section).length && !isTooLong(section))
      confirmations.value[section] = fingerprint(section)
    else delete confirmations.value[section]
  }

  /** Asks for new variants of one section. Returns false if there are none. */
  async function rewrite(section: LinkedInSection): Promise<boolean> {
    if (rewriting.value || writing.value) return false
    const isCurrent = latest.capture()
    lapse(section)
    delete variants.value[section]
    if (section !== 'skills') delete chosen.value[section]
    rewriting.value = section
    try {
      const answer = await api.linkedinContent(section, context.value, focusKeywords())
      if (!isCurrent()) return false
      const found = section === 'skills' ? normalizeSkills(answer.variants ?? []) : (answer.variants ?? [])
      if (!answer.ok || !found.length) {
        toast.error(rewriteErrorText(answer.error || 'ai_failed'))
        return false
      }
      variants.value[section] = found
      if (section !== 'skills')
        chosen.value[section] = found.find((variant) => fits(section, variant)) ?? found[0]
      return true
    } catch (failure) {
      if (isCurrent()) toast.error(failureText(failure, t('Не удалось сгенерировать варианты.')))
      return false
    } finally {
      if (isCurrent()) rewriting.value = null
    }
  }

  /** Rewrites the sections that have no new text, one after the other, up to the first that fails. */
  async function rewriteMissing(): Promise<void> {
    if (busy.value) return
    const isCurrent = latest.capture()
    generating.value = true
    let isWritten = true
    for (const section of missing.value) {
      isWritten = await rewrite(section)
      if (!isCurrent()) return
      if (!isWritten) break
    }
    isCutShort.value = !isWritten
    generating.value = false
  }

  async function rewriteAll(): Promise<void> {
    if (busy.value) return
    drop()
    await rewriteMissing()
  }

  /** The user's answers, with the new texts, for `bringBack`. */
  const take = () => ({
    open: open.value,
    step: step.value,
    answers: answers.value,
    texts: texts(context.value),
  })

  function bringBack(kept: ReturnType<typeof take>): void {
    answers.value = kept.answers
    open.value = kept.open
    step.value = kept.step
    show(kept.texts)
  }

  function start(): void {
    open.value = true
    step.value = 0
    error.value = ''
  }

  /** Exactly what the user has confirmed. */
  function confirmedRequest(): LinkedInProfileApplyRequest {
    const values = confirmed.value.map((section) => [section, valueOf(section)])
    return { confirmed: true, ...Object.fromEntries(values) } as LinkedInProfileApplyRequest
  }

  /** Marks what is on LinkedIn now, so that a repetition sends only the rest. */
  function markWritten(sections: LinkedInSection[]): void {
    for (const section of sections) delete confirmations.value[section]
    written.value = [...new Set([...written.value, ...sections])]
  }

  return {
    open,
    step,
    question,
    answer: computed(() => answers.value[question.value.value] ?? ''),
    hasAnswers,
    setAnswer,
    goTo,
    isLastQuestion: computed(() => step.value === QUESTIONS.length - 1),
    variants,
    chosen,
    rewriting,
    generating,
    busy,
    written,
    error,
    confirmed,
    hasPreview,
    isTooLong,
    choose,
    confirm,
    rewrite,
    rewriteAll,
    rewriteMissing,
    /** The sections that a failure has left without a new text. */
    unwritten: computed(() => (isCutShort.value ? missing.value : [])),
    start,
    drop,
    forgetAnswers,
    take,
    bringBack,
    confirmedRequest,
    markWritten,
    /** Returns a check that stays true until the new texts are dropped or the page is left. */
    capture: latest.capture,
  }
}

export type Rewrites = ReturnType<typeof useRewrites>
