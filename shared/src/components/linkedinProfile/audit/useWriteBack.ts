/*
 * Runs one write-back to LinkedIn and the steps that follow it. write() sends the confirmed
 * rewrites, reads the profile anew through source, has that text audited and puts the result into
 * the shared audit ref, with the old and new score beside it. After each await a check stops the
 * run if its state is no longer current. Failures go to rewrites.error, worded by whether the
 * texts had already been written.
 */
import { type Ref, ref, type ShallowRef } from 'vue'
import { api, type LinkedInAuditResult, type LinkedInSection } from '@shared/api'
import {
  unknownText,
  useProfileWriter,
  type WriteOutcome,
} from '@shared/components/linkedinProfile/useProfileWriter'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { formatAppliedSections } from '@shared/lib/linkedinSections'
import type { LinkedInProfileApplyRequest } from '@shared/lib/profileTools'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { writeErrorText } from './auditErrors'
import { SECTIONS } from './sectionLimits'
import type { ProfileSource } from './useProfileSource'
import type { Rewrites } from './useRewrites'

/** Writes the confirmed texts to LinkedIn, then reads the profile and audits it again. */
export function useWriteBack(
  source: ProfileSource,
  rewrites: Rewrites,
  audit: ShallowRef<LinkedInAuditResult | null>,
  writing: Ref<boolean>,
) {
  const writer = useProfileWriter()
  const toast = useToast()
  /** What the last write did to the score. */
  const scores = ref<{ before: number; after: number } | null>(null)

  async function write(): Promise<void> {
    if (!writer || !rewrites.confirmed.value.length || rewrites.busy.value) return
    const session = sessionEpoch.value
    let isCurrent = rewrites.capture()
    let isWritten = false
    // Taken now, because audit.value is replaced once the new audit arrives.
    const before = audit.value?.score
    writing.value = true
    rewrites.error.value = ''
    scores.value = null
    try {
      // Kept for refusalText(), which works out the unwritten sections from what was sent, not
      // from what is confirmed by then.
      const request = rewrites.confirmedRequest()
      const answer = await writer.write(request)
      // Set before the check below, so that it is recorded even if the user has left the page.
      source.isWaiting.value = sendsUserAway(answer.error)
      if (!isCurrent()) {
        // The user has left the page, but should know what became of their public profile.
        if (session === sessionEpoch.value) tell(answer, request)
        return
      }
      if (!answer.ok) {
        // A refused write may still have put some sections on LinkedIn, so these are marked before
        // the error is shown.
        rewrites.markWritten(writtenBy(answer))
        rewrites.error.value = refusalText(answer, request)
        return
      }
      rewrites.drop()
      isWritten = true
      // Taken anew after drop(), and again after show(), so that the later checks compare with the
      // state which those calls leave.
      isCurrent = rewrites.capture()
      tell(answer, request)

      const reading = await source.read()
      if (!isCurrent()) return
      if (!reading.ok) {
        rewrites.error.value = t(
          'Поля применены, но повторно прочитать профиль не удалось. Проверь его в LinkedIn.',
        )
        return
      }
      source.show(reading)
      isCurrent = rewrites.capture()
      const { ok, audit: result } = await api.linkedinAudit(reading.text)
      if (!isCurrent()) return
      if (!ok || !result) {
        rewrites.error.value = t(
          'Поля применены, но повторный аудит не выполнен. Новая оценка пока неизвестна.',
        )
        return
      }
      audit.value = result
      const after = result.score
      // The types are tested, not the truth of the values, so a score of 0 counts: 0 and then 40
      // gives { before: 0, after: 40 }.
      if (typeof before === 'number' && typeof after === 'number') scores.value = { before, after }
    } catch {
      // Once isWritten is true, a failure can only come from the steps after the write, and the
      // text must not say that the write failed.
      if (isCurrent())
        rewrites.error.value = isWritten
          ? t('Поля применены, но обновить результат аудита не удалось. Проверь профиль в LinkedIn.')
          : writeErrorText('network')
    } finally {
      writing.value = false
    }
  }

  function tell(answer: WriteOutcome, request: LinkedInProfileApplyRequest): void {
    if (answer.ok)
      toast.success(t('Профиль обновлён: {p0}', { p0: formatAppliedSections(answer.applied ?? []) }))
    else toast.error(refusalText(answer, request))
  }

  return { canWrite: writer !== null, isChecking: writer?.isChecking, scores, write }
}

const writtenBy = ({ applied = [] }: WriteOutcome) =>
  applied.filter((section): section is LinkedInSection => (SECTIONS as readonly string[]).includes(section))

/** Says what is on LinkedIn now, what isn't, with the reason, and what nobody knows. */
function refusalText(answer: WriteOutcome, request: LinkedInProfileApplyRequest): string {
  const { unknown = [] } = answer
  const reason = writeErrorText(answer.error)
  const written = writtenBy(answer)
  // If headline, about and experience were sent, headline was written and experience is unknown,
  // only about is left.
  const left = SECTIONS.filter((key) => key in request && !written.includes(key) && !unknown.includes(key))
  const p0 = formatAppliedSections(written)
  // With nothing written, the reason is enough. When the rest is merely unknown, no reason is
  // given, since the sentence added at the end covers it.
  const certain = !written.length
    ? reason
    : unknown.length && !left.length
      ? t('Записали в LinkedIn: {p0}.', { p0 })
      : t('Записали в LinkedIn: {p0}. Не записали: {p1}. {p2}', {
          p0,
          p1: formatAppliedSections(left) || '—',
          p2: reason,
        })
  return unknown.length ? `${certain} ${unknownText(unknown)}` : certain
}
