import { computed, inject, onMounted, reactive, readonly, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useResumeBuilder } from '@shared/composables/useResumeBuilder'
import { useToast } from '@shared/composables/useToast'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { t } from '@shared/i18n'
import { confettiBurst } from '@shared/lib/confettiBurst'
import { LINKEDIN_PROFILE_APPLIER } from '@shared/lib/profileTools'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { useDraftEdits } from './useDraftEdits'
import { useInterview } from './useInterview'
import { useLeftTexts } from './useLeftTexts'

/** How long to wait for an unfinished resume from the server. After that the page offers to start a new one. */
const OPENING_MS = 8000

/** The ids of the resumes whose publication was in progress while this window was open. */
const awaited = new Set<number | null>()

/** The state of the resume builder, whose page passes it to its components as `page`. */
export function useBuilderPage() {
  const route = useRoute()
  const router = useRouter()
  const toast = useToast()
  const builder = useResumeBuilder()
  const interview = useInterview(builder)
  const draft = useDraftEdits(builder)
  const leftTexts = useLeftTexts(builder, interview, draft)

  const opening = ref(true)
  /** The job title and the AI model for a new resume, and whether the list of models is open. */
  const form = reactive({ role: '', model: null as string | null, modelOpen: false })
  /** The user has chosen the published resume for their applications since the page opened. */
  const selected = ref(false)

  /** Whether this front end can fill in the user's LinkedIn profile. */
  const linkedinAvailable = inject(LINKEDIN_PROFILE_APPLIER, null) !== null
  /** The user wants to use the texts for their LinkedIn profile and not for a resume on HH. */
  const linkedinTarget = computed(() => linkedinAvailable && route.query.target === 'linkedin')

  const view = computed(() => {
    if (opening.value) return 'opening'
    const { phase } = builder
    if (phase !== 'draft' && phase !== 'failed') return phase
    return draft.current ? 'draft' : 'failed'
  })

  /** Opens the resume whose id is in the page's address, or else the user's unfinished one. */
  async function open(): Promise<void> {
    opening.value = true
    await waitAtMost(
      OPENING_MS,
      restore().then(() => leftTexts.bringBack()),
    )
    opening.value = false
  }

  async function restore(): Promise<void> {
    const { run } = route.query
    if (run === undefined) return builder.restore()
    const id = typeof run === 'string' && /^[1-9]\d*$/.test(run) ? Number(run) : NaN
    if (Number.isSafeInteger(id)) return builder.restore(id)
    builder.error = t('Черновик не найден. Начни новый.')
  }

  onMounted(open)
  const { path } = route
  watch(
    () => route.query.run,
    () => {
      // The address also changes when the user leaves the page.
      if (route.path !== path) return
      startAnew()
      void open()
    },
  )
  watch(
    () => builder.phase,
    (phase) => {
      if (phase === 'publishing') awaited.add(builder.runId)
      // Celebrate only if the resume was published just now, not when an older one is opened.
      if (phase === 'done' && awaited.delete(builder.runId))
        confettiBurst({ origin: { x: 0.72, y: 0.35 }, count: 90 })
    },
  )

  async function start(): Promise<void> {
    await builder.start(form.role.trim(), form.model)
    form.modelOpen = false
  }

  async function publish(): Promise<void> {
    if (await draft.save()) await builder.publish()
  }

  /** Saves the draft and opens the page that copies it to the user's LinkedIn profile. */
  async function prepareLinkedIn(): Promise<void> {
    if (builder.busy) return
    try {
      if (!(await draft.save()) || builder.runId === null) return
      await router.push({ path: '/linkedin-import', query: { builder_run: String(builder.runId) } })
    } catch {
      toast.error(t('Не удалось сохранить черновик. Попробуй ещё раз.'))
    }
  }

  async function selectForApplications(): Promise<void> {
    if (!(await builder.selectResume())) return
    selected.value = true
    toast.success(t('Резюме выбрано для откликов'))
  }

  const unsaved = computed(() => draft.dirty || interview.length > 0)
  const working = computed(() => draft.saving || builder.busy)

  const confirmRestart = ref(false)
  function restart(): void {
    if (unsaved.value || working.value) confirmRestart.value = true
    else startAnew()
  }
  function startAnew(): void {
    confirmRestart.value = false
    builder.reset()
    interview.answer = ''
    form.role = ''
    selected.value = false
  }

  const session = sessionEpoch.value
  /**
   * Whether the user is still signed in. If not, nothing can be saved, so there is no need to ask about unsaved
   * changes.
   */
  const signedIn = computed(() => sessionEpoch.value === session)
  const confirmLeave = ref(false)
  /** What the user would lose by leaving the page now. The question before leaving depends on it. */
  const atStake = ref<'answer' | 'draft' | 'request'>('answer')
  /** The draft that could not be saved when the user tried to leave. */
  let unsavable: unknown = null

  const { resolveLeave } = useUnsavedWork({
    name: () => `resume-builder:${builder.runId}`,
    dirty: computed(() => signedIn.value && unsaved.value),
    saving: computed(() => signedIn.value && working.value),
    prompt: confirmLeave,
    ready: () => !opening.value,
    take: leftTexts.take,
    bringBack: leftTexts.bringBack,
    async mayLeave(ask) {
      // The AI's answer can take two minutes. At first the user is asked to wait. If they try to leave again, they may.
      const wait = t('Дождись завершения отправки, чтобы не потерять изменения.')
      if (draft.saving || (builder.busy && builder.error !== wait)) {
        builder.error = wait
        return false
      }
      atStake.value = builder.busy ? 'request' : 'answer'
      if (draft.dirty) {
        const tried = draft.current
        if (await draft.save()) return true
        // If the draft can't be saved, the page first shows why. If the user tries to leave again without changing it,
        // they may.
        const again = unsavable === tried
        unsavable = tried
        atStake.value = 'draft'
        return again && ask()
      }
      return ask()
    },
  })
  function finishLeave(leave: boolean): void {
    if (leave) {
      leftTexts.leave()
      interview.answer = ''
    }
    resolveLeave(leave)
  }

  return reactive({
    builder,
    interview,
    draft,
    view,
    form,
    selected: readonly(selected),
    linkedinAvailable,
    linkedinTarget,
    start,
    publish,
    prepareLinkedIn,
    selectForApplications,
    confirmRestart,
    restart,
    startAnew,
    confirmLeave: readonly(confirmLeave),
    atStake: readonly(atStake),
    finishLeave,
  })
}

export type BuilderPage = ReturnType<typeof useBuilderPage>
