/*
 * Keeps the profile text and where it came from. A reading goes from an injected reader through
 * `request` and `read` to `show`, while typing goes through `edit`; both end in the same text, and
 * `isTyped` tells them apart. `collect` is the guarded way to do a whole reading, with its errors
 * turned into text.
 */
import { inject, ref, shallowRef } from 'vue'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useLatest } from '@shared/composables/useLatest'
import { useReplacedText } from '@shared/composables/useReplacedText'
import { type LinkedInProfileSections, profileTextFromSections } from '@shared/lib/linkedinProfileText'
import { LINKEDIN_PROFILE_COLLECTOR, LINKEDIN_PROFILE_SECTIONS } from '@shared/lib/profileTools'
import { readErrorText } from './auditErrors'

/**
 * A successful reading has a text that isn't empty. Its sections are null if the reader delivers
 * only text.
 */
type Reading =
  { ok: true; text: string; sections: LinkedInProfileSections | null } | { ok: false; error?: string }

/** The text of the user's LinkedIn profile: typed, pasted, or read from LinkedIn by the sidecar. */
export function useProfileSource() {
  // Both readers are optional. If both are provided, the one with sections is used.
  const readSections = inject(LINKEDIN_PROFILE_SECTIONS, null)
  const readText = inject(LINKEDIN_PROFILE_COLLECTOR, null)
  const latest = useLatest()

  const profileText = ref('')
  /** The user has typed or pasted the text, or changed what was read. */
  const isTyped = ref(false)
  const { restorable, replace, restore } = useReplacedText(() => profileText.value, edit)
  /** The sections of the last reading. */
  const ownSections = shallowRef<LinkedInProfileSections | null>(null)
  const collecting = ref(false)
  const collectError = ref('')
  /** LinkedIn refused the last request, and the user has to see to that on another page. */
  const isWaiting = ref(false)

  // Each finished request sets `isWaiting` anew, so a success or an ordinary failure ends the
  // waiting.
  async function read(): Promise<Reading> {
    const reading = await request()
    isWaiting.value = !reading.ok && sendsUserAway(reading.error)
    return reading
  }

  async function request(): Promise<Reading> {
    if (readSections) {
      const { ok, sections, error } = await readSections()
      const text = ok && sections ? profileTextFromSections(sections) : ''
      // Sections that yield no text are a failure too, reported as `empty`; otherwise the reader's
      // own error is passed on.
      return text && sections ? { ok: true, text, sections } : { ok: false, error: ok ? 'empty' : error }
    }
    if (!readText) return { ok: false, error: 'not_ready' }
    const { ok, text, error } = await readText()
    return ok && text ? { ok: true, text, sections: null } : { ok: false, error }
  }

  /** Takes the place of the text on screen. */
  function show(reading: Reading & { ok: true }): void {
    ownSections.value = reading.sections
    // A text that was merely read, with nothing to restore, is overwritten without `replace`. The
    // call comes before the assignment, while the getter still returns the old text.
    if (isTyped.value || restorable.value) replace(reading.text)
    profileText.value = reading.text
    isTyped.value = false
  }

  // Blank text doesn't count as typed: three spaces are stored, but `isTyped` becomes false.
  function edit(text: string): void {
    profileText.value = text
    isTyped.value = text.trim() !== ''
  }

  async function collect(): Promise<void> {
    if (collecting.value) return
    const isCurrent = latest.begin()
    collecting.value = true
    collectError.value = ''
    try {
      const reading = await read()
      // `reset` may have cancelled this reading meanwhile, and its text must not fill the emptied
      // field.
      if (!isCurrent()) return
      if (reading.ok) show(reading)
      else collectError.value = readErrorText(reading.error)
    } catch {
      if (isCurrent()) collectError.value = readErrorText('network')
    } finally {
      // Needs no check, unlike the error: `reset` leaves this flag alone, and no second `collect`
      // starts while it is set.
      collecting.value = false
    }
  }

  function reset(): void {
    latest.cancel()
    ownSections.value = null
    edit('')
    collectError.value = ''
    isWaiting.value = false
  }

  return {
    profileText,
    isTyped,
    ownSections,
    collecting,
    collectError,
    isWaiting,
    canCollect: Boolean(readSections ?? readText),
    read,
    show,
    edit,
    collect,
    restorable,
    restore,
    reset,
  }
}

export type ProfileSource = ReturnType<typeof useProfileSource>
