import type { InjectionKey } from 'vue'

/**
 * What the desktop application can do with the user's own profiles. It provides these functions to shared pages; where
 * they are missing, the page runs in another front end.
 */
export const LINKEDIN_PROFILE_COLLECTOR: InjectionKey<() => Promise<unknown>> =
  Symbol('linkedinProfileCollector')
export const LINKEDIN_PROFILE_APPLIER: InjectionKey<(payload: never) => Promise<unknown>> =
  Symbol('linkedinProfileApplier')
export const HH_RESUME_PULLER: InjectionKey<() => Promise<unknown>> = Symbol('hhResumePuller')
export const LINKEDIN_PROFILE_SECTIONS: InjectionKey<() => Promise<unknown>> =
  Symbol('linkedinProfileSections')
export const LINKEDIN_ENTRIES_ADDER: InjectionKey<(payload: never) => Promise<unknown>> =
  Symbol('linkedinEntriesAdder')
