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

/** How long the page waits for the user's unfinished resume before it offers to start. */
const OPENING_MS = 8000

/** Publications that this window has shown under way. */
const awaited = new Set<number | null>()

/** The state of the resume builder's page. Its parts get all of it as `page`. */
export function useBuilderPage() {
  const route = useRoute()
  const router = useRouter()
  const toast = useToast()
  const builder = useResumeBuilder()
  const interview = useInterview(builder)
  const draft = useDraftEdits(builder)
  const leftTexts = useLeftTexts(builder, interview, draft)

  const opening = ref(true)
  /** What the user chooses before the interview, and whether the models are shown. */
  const form = reactive({ role: '', model: null as string | null, modelOpen: false })
  /** The published resume was chosen for applications during this visit. */
  const selected = ref(false)

  /** Whether a LinkedIn profile can be filled in here. */
  const linkedinAvailable = inject(LINKEDIN_PROFILE_APPLIER, null) !== null
  /** The user has come for a LinkedIn profile, not for a resume on HH. */
  const linkedinTarget = computed(() => linkedinAvailable && route.query.target === 'linkedin')

  const view = computed(() => {
    if (opening.value) return 'opening'
    const { phase } = builder
    if (phase !== 'draft' && phase !== 'failed') return phase
    return draft.current ? 'draft' : 'failed'
  })

  /** Opens the run that the address names, or else the unfinished one. */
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
      // The address changes also when the user leaves the page.
      if (route.path !== path) return
      startAnew()
      void open()
    },
  )
  watch(
    () => builder.phase,
    (phase) => {
      if (phase === 'publishing') awaited.add(builder.runId)
      // A finished resume that is only opened again is no news.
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

  /** Continues on the page that fills in the LinkedIn profile; it reads the saved draft. */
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
  /** After a sign-out nothing can be saved any more. */
  const signedIn = computed(() => sessionEpoch.value === session)
  const confirmLeave = ref(false)
  /** What the question before leaving is about. */
  const atStake = ref<'answer' | 'draft' | 'request'>('answer')
  /** The draft that could not be saved when the user wanted to leave. */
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
      // The AI may take two minutes for its answer: whoever insists may leave.
      const wait = t('Дождись завершения отправки, чтобы не потерять изменения.')
      if (draft.saving || (builder.busy && builder.error !== wait)) {
        builder.error = wait
        return false
      }
      atStake.value = builder.busy ? 'request' : 'answer'
      if (draft.dirty) {
        const tried = draft.current
        if (await draft.save()) return true
        // The first time the page shows what is wrong. The second time the user may leave all the same.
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
