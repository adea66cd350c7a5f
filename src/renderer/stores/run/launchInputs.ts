import { reactive, ref } from 'vue'
import type {
  AvitoFilters,
  HhFilters,
  LinkedInFilters,
  PlatformFilters,
  PlatformKey,
  RunSettings,
  SidecarClient,
} from '@/lib/SidecarClient'
import { isRecord } from '@shared/utils/isRecord'
import { plainCopy } from '@shared/utils/plainCopy'
import { getSidecar, init } from './connection'
import { createStoredRecord } from './storedRecord'
import { beginInEpoch } from './storeEpoch'

/** The inputs of a run. Pages edit these records in place; a start copies them. */

export interface LaunchForm {
  query: string
  targetVacancies: number
  /** Reads and writes the chosen board's entry in `boardLetters`. */
  useCoverLetter: boolean
  platform: PlatformKey
}

/** Applications on employers' own sites: whether to fill in their forms, and whether to submit them. */
export interface ExternalApply {
  enabled: boolean
  realSubmit: boolean
}

export const DEFAULT_FILTERS: HhFilters = {
  salary_min: null,
  salary_max: null,
  exclude_keywords: '',
  description_keywords: '',
  remote_only: false,
  area_codes: '',
  schedule_types: '',
  work_format: '',
  work_schedule_by_days: '',
  experience: '',
  search_mode: 'strict',
  only_with_salary: false,
  min_match_score: null,
  accept_temporary: null,
  not_from_agency: false,
  exclude_in_description: false,
  industries: '',
}

export const DEFAULT_LINKEDIN_FILTERS: LinkedInFilters = {
  location: '',
  work_format: '',
  date_posted: '',
  experience: '',
  job_type: '',
  exclude_keywords: '',
  min_match_score: null,
  blacklisted_companies: '',
  salary_min: null,
  salary_currency: 'USD',
  only_with_salary: false,
  description_keywords: '',
  exclude_in_description: false,
}

export const DEFAULT_AVITO_FILTERS: AvitoFilters = {
  city: '',
  salary_min: null,
  salary_max: null,
  work_format: '',
  experience: '',
  schedule: '',
  employment: '',
  exclude_keywords: '',
}

const DEFAULT_RUN_SETTINGS: RunSettings = { speed: 'normal', random_skip: true, show_browser: false }

const freshLetters = () => ({ hh: true, linkedin: true, avito: true })
const freshForm = () => ({ query: '', targetVacancies: 20, platform: 'hh' as PlatformKey })
const freshExternalApply = (): ExternalApply => ({ enabled: false, realSubmit: false })

/** Whether applications contain a cover letter, for each board. True until the board's setting has been read. */
export const boardLetters = reactive(freshLetters())

export const form: LaunchForm = reactive({
  ...freshForm(),
  get useCoverLetter() {
    return boardLetters[this.platform]
  },
  set useCoverLetter(on) {
    boardLetters[this.platform] = on
  },
})
export const externalApply = reactive(freshExternalApply())
/** A LinkedIn run that fills in the forms and sends nothing. */
export const easyApplyDryRun = ref(false)
/** The user wants to choose from the vacancies that were found before any application is sent. */
export const reviewFirst = ref(false)

/** The sidecar answers null when it has stored nothing yet. */
const recordOrNull = (answer: unknown) => answer === null || isRecord(answer)

export const storedFilters = {
  hh: createStoredRecord({
    defaults: DEFAULT_FILTERS,
    read: (client) => client.getFilters('hh'),
    accepts: recordOrNull,
  }),
  linkedin: createStoredRecord({
    defaults: DEFAULT_LINKEDIN_FILTERS,
    read: (client) => client.getFilters('linkedin'),
    accepts: isRecord,
  }),
  avito: createStoredRecord({
    defaults: DEFAULT_AVITO_FILTERS,
    read: (client) => client.getFilters('avito'),
    accepts: isRecord,
  }),
}
export const storedRunSettings = createStoredRecord({
  defaults: DEFAULT_RUN_SETTINGS,
  read: (client) => client.getRunSettings(),
  accepts: recordOrNull,
})

/** The loading state of each board's filters. Those of HH are read on connecting, the others when needed. */
export const platformFiltersState = reactive({
  hh: storedFilters.hh.state,
  linkedin: storedFilters.linkedin.state,
  avito: storedFilters.avito.state,
})

export const arePlatformFiltersReady = (platform: PlatformKey) =>
  platform === 'hh' || platformFiltersState[platform] === 'ready'

export const ensurePlatformFilters = (platform: 'linkedin' | 'avito') => storedFilters[platform].load(init)

export async function ensureHhFilters(): Promise<boolean> {
  // Connect first: connecting reads them too, and a read that waits for the connection would never end.
  const client = await init()
  return client !== null && storedFilters.hh.load(() => client)
}

export const filtersCopy = (platform: PlatformKey): PlatformFilters =>
  plainCopy<PlatformFilters>(storedFilters[platform].record)

/** Reads the records that every run needs, unless they have been read before. */
export async function loadStoredInputs(client: SidecarClient): Promise<void> {
  await Promise.all([storedFilters.hh.load(() => client), storedRunSettings.load(() => client)])
}

/** Saves the settings now. A start saves them as well. */
export async function persistRunSettings(): Promise<void> {
  const isCurrent = beginInEpoch()
  // Connect first: connecting reads the settings too, and a read that waits for the connection would never end.
  const client = getSidecar() ?? (await init())
  if (!client || !(await storedRunSettings.load(() => client)) || !isCurrent()) return
  await client.saveRunSettings(plainCopy(storedRunSettings.record)).catch(() => {})
}

/** Boards whose filters were being loaded when the connection broke. */
const interruptedLoads = new Set<'linkedin' | 'avito'>()

export function resetTransientState(): void {
  storedFilters.hh.cancelLoad()
  storedRunSettings.cancelLoad()
  for (const platform of ['linkedin', 'avito'] as const) {
    if (storedFilters[platform].cancelLoad()) interruptedLoads.add(platform)
  }
}

export function resumeFilterLoads(connected: boolean): void {
  for (const platform of interruptedLoads) {
    if (connected) void ensurePlatformFilters(platform)
    else storedFilters[platform].markFailed()
  }
  interruptedLoads.clear()
}

/** Forgets what the sidecar stores. It is read again after the next sign-in. */
export function resetStoredInputs(): void {
  for (const stored of Object.values(storedFilters)) stored.reset()
  storedRunSettings.reset()
  interruptedLoads.clear()
  Object.assign(boardLetters, freshLetters())
}

export function resetLaunchForm(): void {
  reviewFirst.value = easyApplyDryRun.value = false
  Object.assign(externalApply, freshExternalApply())
  Object.assign(form, freshForm())
}
