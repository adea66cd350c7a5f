import { reactive, ref, watch } from 'vue'
import type {
  AvitoFilters,
  FiltersByPlatform,
  HhFilters,
  LinkedInFilters,
  PlatformFilters,
  PlatformKey,
  RunSettings,
  SidecarClient,
} from '@/lib/SidecarClient'
import { sessionRecord } from '@shared/lib/sessionRecord'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'
import { isRecord } from '@shared/utils/isRecord'
import { plainCopy } from '@shared/utils/plainCopy'
import { getSidecar, init } from './connection'
import { createStoredRecord } from './storedRecord'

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

/** What the user has set up survives a reload of the window, above all that nothing is to be sent yet. */
const keptForm = sessionRecord<
  Pick<LaunchForm, 'query' | 'targetVacancies' | 'platform'> & { reviewFirst: boolean; check: boolean }
>('zelvora_launch_form')
const kept = keptForm.read()
form.query = kept.query ?? form.query
form.targetVacancies = kept.targetVacancies ?? form.targetVacancies
form.platform = kept.platform ?? form.platform
reviewFirst.value = kept.reviewFirst ?? false
easyApplyDryRun.value = kept.check ?? false
watch(
  () => {
    const { query, targetVacancies, platform } = form
    return { query, targetVacancies, platform, reviewFirst: reviewFirst.value, check: easyApplyDryRun.value }
  },
  (now) => void keptForm.write(now),
)

/** The sidecar answers null when it has stored nothing yet. */
const recordOrNull = (answer: unknown) => answer === null || isRecord(answer)

const storedFiltersOf = <P extends PlatformKey>(
  platform: P,
  defaults: FiltersByPlatform[P],
  accepts: (answer: unknown) => boolean,
) =>
  createStoredRecord<FiltersByPlatform[P]>({
    defaults,
    read: (client) => client.getFilters(platform),
    accepts,
    write: (client, filters) => client.saveFilters(filters, platform),
  })

export const storedFilters = {
  hh: storedFiltersOf('hh', DEFAULT_FILTERS, recordOrNull),
  linkedin: storedFiltersOf('linkedin', DEFAULT_LINKEDIN_FILTERS, isRecord),
  avito: storedFiltersOf('avito', DEFAULT_AVITO_FILTERS, isRecord),
}
export const storedRunSettings = createStoredRecord({
  defaults: DEFAULT_RUN_SETTINGS,
  read: (client) => client.getRunSettings(),
  accepts: recordOrNull,
  write: (client, settings) => client.saveRunSettings(settings),
})
const storedRecords = [...Object.values(storedFilters), storedRunSettings]

warnBeforeUnload(() => storedRecords.some((stored) => stored.hasEdits()))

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

/** Saves such a copy. */
export function saveFilters(
  client: SidecarClient,
  filters: PlatformFilters,
  platform: PlatformKey,
): Promise<void> {
  const stored = storedFilters[platform] as { save: (client: SidecarClient, copy: object) => Promise<void> }
  return stored.save(client, filters)
}

/** Reads the records that every run needs, unless they have been read before, and saves edits that it can't have yet. */
export async function loadStoredInputs(client: SidecarClient): Promise<void> {
  await Promise.all([storedFilters.hh.load(() => client), storedRunSettings.load(() => client)])
  for (const stored of storedRecords) void stored.saveEdits()
}

/** Saves edits of the settings at once instead of shortly after them. */
export async function persistRunSettings(): Promise<void> {
  // Connect first: connecting reads the settings too, and a read that waits for the connection would never end.
  const client = getSidecar() ?? (await init())
  if (client && (await storedRunSettings.load(() => client))) await storedRunSettings.saveEdits()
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

/** Forgets what the sidecar stores, with `keepEdits` except for what the user has edited since. It is read again. */
export function resetStoredInputs({ keepEdits = false } = {}): void {
  for (const stored of storedRecords) {
    if (keepEdits) stored.readAgain()
    else stored.reset()
  }
  interruptedLoads.clear()
  Object.assign(boardLetters, freshLetters())
}

export function resetLaunchForm(): void {
  reviewFirst.value = easyApplyDryRun.value = false
  Object.assign(externalApply, freshExternalApply())
  Object.assign(form, freshForm())
}
