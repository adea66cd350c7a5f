import type {
  LinkedInProfileAddRequest,
  LinkedInProfileAddResult,
  LinkedInProfileApplyRequest,
  ProfileApplyAnswer,
  ProfileSectionsAnswer,
  ProfileTextAnswer,
} from '@shared/lib/profileTools'
import type {
  FunnelRefreshAnswer,
  HhAccount,
  HhCoverLetterMode,
  PlatformLoginStatus,
} from './sidecar/accountRecords'
import type { BrowserInstallStatus, SidecarAuthSession, SidecarHealth } from './sidecar/connectionRecords'
import type {
  AnswerOwner,
  CandidateQuestionnaire,
  DiagnosticsReportAnswer,
  LinkedInAnswer,
  LinkedInAnswerHub,
  LinkedInCoverSettings,
  LinkedInDiagnostics,
  LinkedInSchedule,
  LinkedInScreeningQuestion,
  NetworkingContact,
  NetworkingContactPatch,
  NetworkingContactStatus,
  NetworkingOutcome,
  NetworkingQueueSnapshot,
  WriteGuard,
} from './sidecar/linkedinRecords'
import type {
  ApplyParams,
  FiltersByPlatform,
  NetworkingParams,
  NewTask,
  PlatformKey,
  RawTask,
  ReviewCollectParams,
  ReviewStatus,
  RunSettings,
  RunStatus,
  StartAnswer,
  TaskAnswer,
  TaskList,
} from './sidecar/runRecords'
import { SidecarRequestError, SidecarTransport } from './sidecar/SidecarTransport'
import type {
  PublicationAttempt,
  WritingContent,
  WritingDraft,
  WritingDraftPage,
  WritingListFilters,
  WritingVersionPage,
} from './sidecar/writingRecords'

export {
  isSidecarHanging,
  isTasksUnfinished,
  SidecarRequestError,
  type SidecarRequestInit,
} from './sidecar/SidecarTransport'
export type * from './sidecar/accountRecords'
export type * from './sidecar/connectionRecords'
export type * from './sidecar/linkedinRecords'
export type * from './sidecar/runRecords'
export type * from './sidecar/writingRecords'

/**
 * For requests that the sidecar answers at once. Settings are locked meanwhile, and a hanging sidecar is restarted only
 * much later.
 */
const ANSWER_TIMEOUT_MS = 15_000
/** For starts. Some wait for the service or a browser, and one that seems to have failed would be made twice. */
const START_TIMEOUT_MS = 60_000
/** For reading a profile. Pages wait for it with their controls disabled, and a browser can hang. */
const READING_TIMEOUT_MS = 180_000
/** For writing sections of a profile, and for adding entries to it, of which there can be a dozen. */
const WRITING_TIMEOUT_MS = 30 * 60_000
/** For looking at every open application on the job boards. The funnel's button is busy until then. */
const STATUS_CHECK_TIMEOUT_MS = 600_000

/** All requests of the window to the sidecar. */
export class SidecarClient extends SidecarTransport {
  // The sidecar itself, and the service's sign-in token that it holds.

  health(): Promise<SidecarHealth> {
    return this.get('/health')
  }

  /** For connecting. Has no time limit: the host restarts a sidecar that doesn't answer this. */
  awaitHealth(): Promise<SidecarHealth> {
    return this.request('/health')
  }

  authSession(): Promise<SidecarAuthSession> {
    return this.post('/auth/refresh')
  }

  /** Refused with 401 when the token is rejected, with 409 "tasks_unfinished" while tasks are unfinished. */
  async setAuthToken(jwt: string): Promise<void> {
    await this.post('/auth/token', { jwt })
  }

  /** Refused with 409 "tasks_unfinished" while tasks are unfinished. Fails after five seconds without an answer. */
  async clearAuthToken(): Promise<void> {
    await this.requestWithin(5000, '/auth/logout', { method: 'POST' })
  }

  /** Afterwards the sidecar reports the sign-in through the browser as an "oauth_callback" event. */
  async expectCallback(): Promise<void> {
    await this.post('/auth/expect-callback')
  }

  /** `started` is false while a download already runs. */
  browserInstall(): Promise<{ started: boolean }> {
    return this.start('/browser/install')
  }

  browserStatus(): Promise<BrowserInstallStatus> {
    return this.get('/browser/status')
  }

  // Tasks of the scheduler.

  async getTasks(): Promise<TaskList> {
    const answer = await this.get<{ ok?: unknown; tasks?: unknown; max_parallel?: unknown }>('/tasks')
    const { ok, tasks, max_parallel: maxParallel } = answer
    return {
      ok: ok !== false,
      tasks: listOf<RawTask>(tasks),
      max_parallel: typeof maxParallel === 'number' && maxParallel > 0 ? maxParallel : 1,
    }
  }

  /** Throws with status 404 when the sidecar has no scheduler, and with 409 and a code on a conflict. */
  createTask(task: NewTask): Promise<TaskAnswer> {
    return this.start('/tasks', task)
  }

  cancelTask(taskId: string): Promise<TaskAnswer> {
    return this.post(`/tasks/${encodeURIComponent(taskId)}/cancel`)
  }

  /** Queues the task again under the same id. */
  retryTask(taskId: string): Promise<TaskAnswer> {
    return this.start(`/tasks/${encodeURIComponent(taskId)}/retry`)
  }

  /** Returns a new task that continues the old one. */
  recoverTaskResume(taskId: string, resumePath: string): Promise<TaskAnswer> {
    return this.start(`/tasks/${encodeURIComponent(taskId)}/recover-resume`, {
      resume_path: resumePath,
    })
  }

  // The single run from before the scheduler; the review run still uses it.

  runStart(params: ApplyParams): Promise<StartAnswer> {
    return softConflict(this.start('/run/start', params))
  }

  async runCancel(): Promise<void> {
    await this.post('/run/cancel')
  }

  runStatus(): Promise<RunStatus | null> {
    return this.get('/run/status')
  }

  getRunSettings(): Promise<Partial<RunSettings> | null> {
    return this.get('/run/settings')
  }

  /** `show_browser` takes effect at once, also for a current run. */
  async saveRunSettings(settings: RunSettings): Promise<void> {
    await this.put('/run/settings', settings)
  }

  getFilters<P extends PlatformKey = 'hh'>(
    platform = 'hh' as P,
  ): Promise<Partial<FiltersByPlatform[P]> | null> {
    return this.get(`/filters?platform=${platform}`)
  }

  async saveFilters<P extends PlatformKey = 'hh'>(
    filters: FiltersByPlatform[P],
    platform = 'hh' as P,
  ): Promise<void> {
    await this.put(`/filters?platform=${platform}`, filters)
  }

  // The review queue: collect first, then apply to the chosen ones.

  reviewCollect(params: ReviewCollectParams): Promise<StartAnswer> {
    return softConflict(this.start('/review/collect', params))
  }

  reviewStatus(): Promise<ReviewStatus> {
    return this.get('/review/status')
  }

  reviewStart(selectedIds: string[], useCoverLetter: boolean, resumePath?: string): Promise<StartAnswer> {
    return softConflict(
      this.start('/review/start', {
        selected_ids: selectedIds,
        use_cover_letter: useCoverLetter,
        resume_path: resumePath || undefined,
      }),
    )
  }

  // Networking.

  networkingStart(params: NetworkingParams): Promise<StartAnswer> {
    return softConflict(this.start('/networking/start', params))
  }

  // The next three have no time limit: their page stops waiting by itself, and still shows a late answer.

  networkingQueue(): Promise<NetworkingQueueSnapshot> {
    return this.request('/networking/queue')
  }

  async updateNetworkingContact(patch: NetworkingContactPatch): Promise<void> {
    await this.work('/networking/contacts/update', patch)
  }

  resolveNetworkingContact(
    id: NetworkingContact['id'],
    outcome: NetworkingOutcome,
  ): Promise<{ status: NetworkingContactStatus }> {
    return this.work('/networking/contacts/resolve', { id, outcome })
  }

  // Sign-in to the job boards, in the sidecar's browser.

  private _loginBase(platform: PlatformKey): string {
    return `/${platform}-login`
  }

  /** Opens a browser window for the sign-in. Refused with 409 while the browser is busy, 401 without a token. */
  async loginStart(platform: PlatformKey): Promise<void> {
    await this.start(`${this._loginBase(platform)}/start`)
  }

  loginStatus(platform: PlatformKey): Promise<PlatformLoginStatus> {
    return this.get(`${this._loginBase(platform)}/status`)
  }

  // HH accounts for local runs.

  async hhAccounts(): Promise<HhAccount[]> {
    const { accounts } = await this.get<{ accounts?: unknown }>('/hh-accounts')
    return listOf(accounts)
  }

  async activateHhAccount(sessionId: HhAccount['id']): Promise<void> {
    await this.put(`/hh-accounts/${encodeURIComponent(sessionId)}/activate`)
  }

  async saveHhCoverLetter(
    sessionId: HhAccount['id'],
    mode: HhCoverLetterMode,
    fixedCoverLetter = '',
  ): Promise<void> {
    await this.put(`/hh-accounts/${encodeURIComponent(sessionId)}/cover-letter`, {
      mode,
      fixed_cover_letter: fixedCoverLetter,
    })
  }

  /** Refused with "blacklist_too_many_companies" or "blacklist_company_too_long" (200 of each). */
  async saveHhBlacklist(sessionId: HhAccount['id'], companies: string[]): Promise<string[]> {
    const answer = await this.put<{ companies?: unknown }>(
      `/hh-accounts/${encodeURIComponent(sessionId)}/blacklist`,
      { companies },
    )
    return listOf(answer.companies)
  }

  async saveHhQuestionnaireSetting(sessionId: HhAccount['id'], enabled: boolean): Promise<void> {
    await this.put(`/hh-accounts/${encodeURIComponent(sessionId)}/questionnaire`, { enabled })
  }

  async saveHhAccountLabel(sessionId: HhAccount['id'], label: string): Promise<string> {
    const answer = await this.put<{ label?: string | null }>(
      `/hh-accounts/${encodeURIComponent(sessionId)}/label`,
      { label },
    )
    return answer.label || ''
  }

  /** The blacklist of the user's web account, as the sidecar last read it. */
  async hhServerBlacklist(): Promise<string[]> {
    const { companies } = await this.get<{ companies?: unknown }>('/hh-blacklist')
    return listOf(companies)
  }

  funnelRefresh(): Promise<FunnelRefreshAnswer> {
    return softConflict(this.requestWithin(STATUS_CHECK_TIMEOUT_MS, '/funnel/refresh', { method: 'POST' }))
  }

  // Profile tools: they read and write the user's own profiles through the sidecar's browser.

  scrapeLinkedInProfile(): Promise<ProfileTextAnswer> {
    return softConflict(this.read('/linkedin/profile-scrape'), 'run_active')
  }

  scrapeLinkedInProfileSections(): Promise<ProfileSectionsAnswer> {
    return softConflict(this.read('/linkedin/profile-sections'), 'run_active')
  }

  pullHhResume(): Promise<ProfileTextAnswer> {
    return softConflict(this.read('/hh/resume-pull'), 'run_active')
  }

  private read<T>(path: string): Promise<T> {
    return this.requestWithin(READING_TIMEOUT_MS, path, { method: 'POST' })
  }

  applyLinkedInProfile(payload: LinkedInProfileApplyRequest): Promise<ProfileApplyAnswer> {
    const init = { method: 'POST', body: JSON.stringify(payload) } as const
    return softConflict(this.requestWithin(WRITING_TIMEOUT_MS, '/linkedin/profile-apply', init), 'run_active')
  }

  addLinkedInProfileEntries(payload: LinkedInProfileAddRequest): Promise<LinkedInProfileAddResult> {
    const init = { method: 'POST', body: JSON.stringify(payload) } as const
    return softConflict(this.requestWithin(WRITING_TIMEOUT_MS, '/linkedin/profile-add', init), 'run_active')
  }

  // LinkedIn's schedule, letter and form snapshots, kept on this device.

  linkedinSchedule(): Promise<LinkedInSchedule> {
    return this.get('/linkedin/schedule')
  }

  saveLinkedinSchedule(schedule: Omit<LinkedInSchedule, 'resume_path'>): Promise<LinkedInSchedule> {
    return this.put('/linkedin/schedule', schedule)
  }

  linkedinCoverLetter(): Promise<LinkedInCoverSettings> {
    return this.get('/linkedin/cover-letter')
  }

  async saveLinkedinCoverLetter(settings: LinkedInCoverSettings): Promise<void> {
    await this.put('/linkedin/cover-letter', settings)
  }

  linkedinDiagnostics(): Promise<LinkedInDiagnostics> {
    return this.get('/linkedin/diagnostics')
  }

  /** Refused with "auth_required", "snapshot_not_found" or "snapshot_too_large". */
  linkedinDiagnosticsReport(name: string, appVersion?: string): Promise<DiagnosticsReportAnswer> {
    return this.work('/linkedin/diagnostics/report', {
      name,
      app_version: appVersion || undefined,
    })
  }

  // Answers to LinkedIn's application forms. A write contains the owner and the revision that the caller has read.
  // It is refused with "owner_changed" or "answers_changed" when either has changed since.

  linkedinAnswers(): Promise<LinkedInAnswerHub> {
    return this.writingRequest('/linkedin-answers')
  }

  saveLinkedinProfile(
    owner: AnswerOwner,
    revision: number,
    profile: CandidateQuestionnaire,
  ): Promise<LinkedInAnswerHub> {
    return this.write('PUT', '/linkedin-answers/profile', { ...guard(owner, revision), profile })
  }

  /** `remember`: reuse the answer for the same question in other vacancies. */
  saveLinkedinAnswer(
    id: LinkedInScreeningQuestion['id'],
    owner: AnswerOwner,
    revision: number,
    answer: LinkedInAnswer,
    remember: boolean,
  ): Promise<LinkedInAnswerHub> {
    return this.write('PUT', `/linkedin-answers/questions/${encodeURIComponent(id)}`, {
      ...guard(owner, revision),
      answer,
      remember,
    })
  }

  forgetLinkedinAnswer(
    owner: AnswerOwner,
    key: string,
    scope: string,
    revision: number,
  ): Promise<LinkedInAnswerHub> {
    return this.write('POST', '/linkedin-answers/forget', {
      ...guard(owner, revision),
      key,
      scope,
    })
  }

  /** Unblocks a vacancy whose application was never confirmed. */
  async resetLinkedinAttempt(owner: AnswerOwner, vacancyUrl: string): Promise<void> {
    await this.write('POST', '/linkedin-answers/attempts/reset', {
      expected_owner_id: owner,
      vacancy_url: vacancyUrl,
    })
  }

  // The writing studio. Writes are protected in the same way, with "owner_changed" and "revision_conflict".

  writingList(filters: WritingListFilters = {}): Promise<WritingDraftPage> {
    const query = new URLSearchParams({ limit: '50' })
    for (const [name, value] of Object.entries(filters)) {
      if (value !== undefined && value !== '') query.set(name, String(value))
    }
    return this.writingRequest(`/linkedin-writing/drafts?${query}`)
  }

  writingGet(id: string): Promise<WritingDraft> {
    return this.writingRequest(draftPath(id))
  }

  writingCreate(id: string, owner: number, content: WritingContent): Promise<WritingDraft> {
    return this.write('POST', '/linkedin-writing/drafts', {
      id,
      expected_owner_id: owner,
      content,
    })
  }

  writingSave(
    id: string,
    owner: number,
    revision: number,
    content: WritingContent,
    reviewed = false,
  ): Promise<WritingDraft> {
    return this.write('PUT', draftPath(id), { ...guard(owner, revision), content, reviewed })
  }

  /** Saves a version of the stored document, or of the given content before an AI change. */
  writingCheckpoint(
    id: string,
    owner: number,
    revision: number,
    content?: WritingContent,
    reason: 'manual' | 'before_ai' = 'manual',
  ): Promise<WritingDraft> {
    return this.write('POST', `${draftPath(id)}/versions`, {
      ...guard(owner, revision),
      content,
      reason,
    })
  }

  writingVersions(id: string, offset = 0, version?: number): Promise<WritingVersionPage> {
    const wanted = version ? `&version=${version}` : ''
    return this.writingRequest(`${draftPath(id)}/versions?limit=50&offset=${offset}${wanted}`)
  }

  writingRestore(id: string, owner: number, revision: number, version: number): Promise<WritingDraft> {
    return this.write('POST', `${draftPath(id)}/restore`, { ...guard(owner, revision), version })
  }

  writingArchive(id: string, owner: number, revision: number, archived: boolean): Promise<WritingDraft> {
    return this.write('POST', `${draftPath(id)}/archive`, { ...guard(owner, revision), archived })
  }

  writingPublication(id: string): Promise<PublicationAttempt | null> {
    return this.writingRequest(`${draftPath(id)}/publication`)
  }

  writingPreparePublication(
    id: string,
    owner: number,
    revision: number,
    requestId: string,
  ): Promise<PublicationAttempt> {
    return this.publication('prepare', id, owner, revision, requestId)
  }

  writingSubmitPublication(
    id: string,
    owner: number,
    revision: number,
    requestId: string,
  ): Promise<PublicationAttempt> {
    return this.publication('submit', id, owner, revision, requestId)
  }

  writingCancelPublication(
    id: string,
    owner: number,
    revision: number,
    requestId: string,
  ): Promise<PublicationAttempt> {
    return this.publication('cancel', id, owner, revision, requestId)
  }

  private publication(
    step: 'prepare' | 'submit' | 'cancel',
    id: string,
    owner: number,
    revision: number,
    requestId: string,
  ): Promise<PublicationAttempt> {
    return this.write('POST', `${draftPath(id)}/publication/${step}`, {
      ...guard(owner, revision),
      request_id: requestId,
    })
  }

  private get<T>(path: string): Promise<T> {
    return this.requestWithin(ANSWER_TIMEOUT_MS, path)
  }

  private post<T>(path: string, body?: object, timeout = ANSWER_TIMEOUT_MS): Promise<T> {
    return this.requestWithin(timeout, path, { method: 'POST', body: body && JSON.stringify(body) })
  }

  private start<T>(path: string, body?: object): Promise<T> {
    return this.post(path, body, START_TIMEOUT_MS)
  }

  private put<T>(path: string, body?: object): Promise<T> {
    return this.requestWithin(ANSWER_TIMEOUT_MS, path, { method: 'PUT', body: body && JSON.stringify(body) })
  }

  /** Has no time limit, for work on a job board or the sending of a file. */
  private work<T>(path: string, body?: object): Promise<T> {
    return this.request(path, { method: 'POST', body: body && JSON.stringify(body) })
  }

  private write<T>(method: 'POST' | 'PUT', path: string, body: object): Promise<T> {
    return this.writingRequest(path, { method, body: JSON.stringify(body) })
  }
}

const draftPath = (id: string) => `/linkedin-writing/drafts/${encodeURIComponent(id)}`

const guard = (owner: AnswerOwner, revision: number): WriteGuard => ({
  expected_owner_id: owner,
  expected_revision: revision,
})

const listOf = <T>(value: unknown): T[] => (Array.isArray(value) ? (value as T[]) : [])

/**
 * For requests that a busy browser or another run may refuse: returns a 409 as `ok: false` with its code, or with
 * `code`.
 */
async function softConflict<T extends { ok: boolean; error?: string }>(
  call: Promise<T>,
  code?: string,
): Promise<T | { ok: false; error: string }> {
  try {
    return await call
  } catch (error) {
    if (error instanceof SidecarRequestError && error.status === 409) {
      return { ok: false, error: code ?? error.message }
    }
    throw error
  }
}
