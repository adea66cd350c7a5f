import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { api, ApiError, type ResumeBoostStatus } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import { normalizeErrorCode } from '@shared/lib/errorDetail'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { boostResumes, boostUiState, lostBoostText } from '@shared/lib/resumeBoost'
import { isRecord } from '@shared/utils/isRecord'

const CLOCK_MS = 30_000
const DONE_MS = 3000

const failed = () => t('Не удалось, попробуйте позже')

function failureOf(error: unknown): string {
  if (error instanceof HhAccountChanged) return error.message
  const { status, body } = error instanceof ApiError ? error : {}
  const isRefused = status === 409 || status === 429
  return lostBoostText(error) ?? ((isRefused && serverText(body)) || failed())
}

/**
 * Returns the server's message for the user, or an empty text. `error.message` can't be used, because it is never
 * empty.
 */
function serverText(body: unknown): string {
  const detail = isRecord(body) ? (body.detail ?? body.message ?? body.error) : undefined
  const text = isRecord(detail) ? detail.message : detail
  return typeof text === 'string' && !normalizeErrorCode(text) ? text : ''
}

/** Moves resumes to the top of the search results that employers see on HH, which HH allows every four hours. */
export function useResumeBoost() {
  const status = shallowRef<ResumeBoostStatus | null>(null)
  const loadFailed = ref(false)
  const now = ref(Date.now())
  const boosting = ref(false)
  const error = ref('')
  const already = ref(false)
  const done = useFlash(DONE_MS)
  const latest = useLatest()

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    try {
      const answer = await api.getResumeBoostStatus()
      if (!isCurrent()) return
      status.value = answer
      loadFailed.value = false
    } catch {
      if (isCurrent()) loadFailed.value = true
    }
    now.value = Date.now()
  }

  /** Moves one resume, or all of them if `resumeUrl` is empty. */
  async function boost(resumeUrl: string): Promise<void> {
    if (boosting.value) return
    boosting.value = true
    error.value = ''
    done.stop()
    try {
      const { message } = await boostResumes(resumeUrl)
      already.value = message === 'already_boosted'
      done.start()
    } catch (failure) {
      error.value = failureOf(failure)
    }
    await load()
    boosting.value = false
  }

  void load()
  useReconnect(() => {
    if (loadFailed.value) void load()
  })
  const clock = setInterval(() => (now.value = Date.now()), CLOCK_MS)
  onScopeDispose(() => clearInterval(clock))
  useHhSwitch(() => {
    status.value = null
    error.value = ''
    void load()
  })

  return reactive({
    state: computed(() => boostUiState(status.value, now.value, loadFailed.value)),
    boosting,
    error,
    /** True for a few seconds after a success. */
    done: done.on,
    /** HH did nothing, because the resume had been moved shortly before. */
    already,
    load,
    boost,
  })
}
