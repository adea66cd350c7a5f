import type { InjectionKey } from 'vue'
import type { LinkedInEducation, LinkedInLanguage, LinkedInPosition, LinkedInSection } from '@shared/api'
import type { LinkedInProfileSections } from './linkedinProfileText'

/** `error`: "empty", "auth_required", "network", "run_active", "not_ready", or a missing session's code. */
export interface ProfileTextAnswer {
  ok: boolean
  text?: string
  error?: string
}

export interface ProfileSectionsAnswer {
  ok: boolean
  sections?: LinkedInProfileSections
  error?: string
}

/** The sections to write; those left out stay as they are. Skills are added to those of the profile. */
export interface LinkedInProfileApplyRequest {
  /** The user has confirmed every section of this request. */
  confirmed: true
  headline?: string
  about?: string
  experience?: string
  skills?: string[]
}

export interface ProfileApplyAnswer {
  ok: boolean
  /** The sections written, also when a later one failed. */
  applied?: (LinkedInSection | (string & {}))[] | null
  error?: string
}

export interface LinkedInProfileAddRequest {
  confirmed: true
  /** Fill in the forms without saving anything. */
  dry_run: boolean
  experience: LinkedInPosition[]
  education: LinkedInEducation[]
  languages: LinkedInLanguage[]
}

export interface LinkedInProfileAddResult {
  ok: boolean
  /** The entries written, or with `dry_run` those that would be. */
  added?: string[]
  /** Entries that the profile already has. */
  skipped?: string[]
  error?: string
  dry_run?: boolean
}

/**
 * What the desktop application can do with the user's own profiles. It provides these functions to shared pages; where
 * they are missing, the page runs in another front end. They never throw: `error` says what went wrong.
 */
export const LINKEDIN_PROFILE_COLLECTOR: InjectionKey<() => Promise<ProfileTextAnswer>> =
  Symbol('linkedinProfileCollector')
export const LINKEDIN_PROFILE_APPLIER: InjectionKey<
  (payload: LinkedInProfileApplyRequest) => Promise<ProfileApplyAnswer>
> = Symbol('linkedinProfileApplier')
export const HH_RESUME_PULLER: InjectionKey<() => Promise<ProfileTextAnswer>> = Symbol('hhResumePuller')
export const LINKEDIN_PROFILE_SECTIONS: InjectionKey<() => Promise<ProfileSectionsAnswer>> =
  Symbol('linkedinProfileSections')
export const LINKEDIN_ENTRIES_ADDER: InjectionKey<
  (payload: LinkedInProfileAddRequest) => Promise<LinkedInProfileAddResult>
> = Symbol('linkedinEntriesAdder')
