/*
 * Holds the state of one audit: the profile text, the server's verdict on it, the rewritten
 * sections and their writing back. The text from the source feeds both the audit and the rewrites,
 * and the audit's keywords steer the rewrites. A change of session clears all of it synchronously
 * and cancels the audit under way. The same work is also handed to `useKeptWork`, whose restoring
 * has to follow a fixed order.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { api, type LinkedInAuditResult } from '@shared/api'
import { useWaitingState } from '@shared/components/linkedinProfile/useWaitingState'
import { useKeptWork } from '@shared/composables/useKeptWork'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { useUnsavedChangesGuard } from '@shared/composables/useUnsavedChangesGuard'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import { auditErrorText, auditOperationText } from './auditErrors'
import { useProfileSource } from './useProfileSource'
import { useRewrites } from './useRewrites'
import { useWriteBack } from './useWriteBack'

/** The state of the audit page, one composable for each duty. The page's parts get all of it as `page`. */
export function useProfileAudit() {
  const page = useWaitingState('audit', createAudit)
  // The reason may be gone by now.
  page.source.collectError = page.rewrites.error = ''
  return page
}

/** Asks before the user loses what they have typed, or the new profile that they wanted to check. */
export function useAuditLeave(page: ProfileAudit) {
  const asks = ref(false)
  // While the user is away to settle something with LinkedIn, leaving the page asks nothing;
  // `createAudit` guards that case with its own warning.
  const willBeLost = computed(() => page.hasWork && !page.isWaiting)
  const { resolveLeave } = useUnsavedChangesGuard(willBeLost, ref(false), asks)
  return reactive({ asks, resolveLeave })
}

function createAudit() {
  const toast = useToast()
  const latest = useLatest()
  const loading = ref(false)
  const error = ref('')
  const audit = shallowRef<LinkedInAuditResult | null>(null)
  // Shared by `rewrites` and `writeBack`. While it is true, `rewrites` counts as busy and asks for
  // no new texts.
  const writing = ref(false)

  const source = useProfileSource()
  // A function, so each rewrite uses the keywords of the audit at that moment, missing ones before
  // weak ones.
  const focusKeywords = () => [
    ...(audit.value?.keywords?.missing ?? []),
    ...(audit.value?.keywords?.weak ?? []),
  ]
  const rewrites = useRewrites(source.profileText, focusKeywords, writing)
  const writeBack = useWriteBack(source, rewrites, audit, writing)

  // Answers count even when the rewriting is closed, new texts only while it is open.
  const hasRewrites = computed(
    () => rewrites.hasAnswers.value || (rewrites.open.value && rewrites.hasPreview.value),
  )
  const isUnaudited = computed(() => audit.value === null && source.isTyped.value)
  const hasWork = computed(() => hasRewrites.value || isUnaudited.value)
  onScopeDispose(warnBeforeDraftLoss(() => hasWork.value && source.isWaiting.value))

  async function run(): Promise<void> {
    const text = source.profileText.value.trim()
    // A reading in progress may still replace the text, so the audit waits for it; `collect` below
    // is refused during an audit in turn.
    if (!text || loading.value || source.collecting.value) return
    const isCurrent = latest.begin()
    loading.value = true
    error.value = ''
    try {
      const answer = await api.linkedinAudit(text)
      if (!isCurrent()) return
      // An answer that is ok but carries no audit counts as a failure, with `ai_failed` if the
      // server gave no code.
      if (answer.ok && answer.audit) audit.value = answer.audit
      else error.value = auditErrorText(answer.error || 'ai_failed')
    } catch (failure) {
      if (!isCurrent()) return
      toast.error(
        auditOperationText(apiErrorCode(failure)) ?? failureText(failure, t('Не удалось выполнить аудит.')),
      )
    } finally {
      // An outdated run leaves the flag alone, because it may belong to a newer one by now.
      if (isCurrent()) loading.value = false
    }
  }

  const confirmReset = ref(false)
  function requestReset(): void {
    if (hasRewrites.value) confirmReset.value = true
    else reset()
  }

  /** Back to the text, which stays as it is. */
  function reset(): void {
    rewrites.drop()
    rewrites.forgetAnswers()
    writeBack.scores.value = null
    audit.value = null
    error.value = ''
    confirmReset.value = false
  }

  // Here, not in the page: while the user signs in to LinkedIn, this waits for them without it.
  useKeptWork({
    name: () => 'linkedin-audit',
    dirty: computed(() => hasWork.value || source.isTyped.value),
    ready: () => true,
    take: () => ({
      text: source.profileText.value,
      isTyped: source.isTyped.value,
      audit: audit.value,
      rewrites: rewrites.take(),
    }),
    // The text has to come first: changing it makes `rewrites` drop its texts and answers at once,
    // so they are brought back last. `isTyped` follows `edit`, which would set it to true for any
    // text that isn't blank.
    bringBack(kept) {
      source.edit(kept.text)
      source.isTyped.value = kept.isTyped
      audit.value = kept.audit
      rewrites.bringBack(kept.rewrites)
    },
  })

  // The profile was that of another account.
  watch(
    sessionEpoch,
    () => {
      // Cancelled before the rest, so a late answer can't put an audit into the emptied page. The
      // cancelled run no longer clears `loading`, hence the next line.
      latest.cancel()
      loading.value = false
      source.reset()
      reset()
    },
    { flush: 'sync' },
  )

  function startRewriting(): void {
    writeBack.scores.value = null
    rewrites.start()
  }

  // `reactive` unwraps the refs, also those inside `source` and `rewrites`, so users of the page
  // read and assign plain values.
  return reactive({
    loading,
    error,
    audit,
    writing,
    source,
    rewrites,
    writeBack,
    run,
    collect: () => (loading.value ? undefined : source.collect()),
    confirmReset,
    requestReset,
    reset,
    startRewriting,
    isUnaudited,
    hasWork,
    isWaiting: source.isWaiting,
  })
}

export type ProfileAudit = ReturnType<typeof createAudit>
