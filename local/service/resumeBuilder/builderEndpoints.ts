/*
 * Serves the resume builder over HTTP, from the first interview question to publication. A
 * person's runs stand in one list, oldest first, and the last one counts as current. A run takes
 * answers while it is interviewing; once it has a draft, the user may correct that draft and then
 * publish it. Expected refusals come back as ordinary answers with `ok: false`, while a malformed
 * draft is thrown as a 422.
 */
import { flag, listOf, nullable, oneOf, optional, problemsOf, record, text, whole } from '../../shared/fields'
import { Refusal } from '../../shared/http'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { BuilderRun } from './BuilderRun'
import { type Draft, draftProblems } from './draft'
import { QUESTIONS } from './interview'
import { professionOf } from './professions'

/** How long the AI takes. */
const THINKING_MS = 900
/** How long a published resume is still shown when the user opens the builder. */
const RECENT_MS = 60 * 60 * 1000
const MAX_RESUMES = 20
/**
 * The counter rises before it is compared, so the twentieth suggestion of a run is still given and
 * the twenty-first is refused.
 */
const MAX_SUGGESTIONS = 20

const model = optional(nullable(text({ max: 200 })))

/**
 * The shape that `draftProblems` relies on: it trims strings and walks the lists, so this check
 * has to come first.
 */
const DRAFT = {
  title: text({ max: 120 }),
  salary: nullable(record()),
  skills: listOf(text({ max: 200 })),
  about: text(),
  experience: listOf(record()),
  no_experience: flag(),
  education: listOf(record()),
  personal: record(),
}

const refused = (error: string) => ({ ok: false, error })

/**
 * Takes its text from the sample answers of the profession that fits the run's role. An answer
 * shares its index with its question, so "skills" finds question 4 and returns `answers[4]`.
 * Without a matching question, `findIndex` gives -1 and the result is an empty string.
 */
function suggestion(run: BuilderRun, target: string, question: string | undefined): string {
  const { answers, about } = professionOf(run.role)
  const answerTo = (matches: (asked: (typeof QUESTIONS)[number]) => boolean) =>
    answers[QUESTIONS.findIndex(matches)] ?? ''
  if (target === 'answer') return answerTo((asked) => asked.text === question)
  if (target === 'about') return about
  // These are the answers about daily duties and about results, picked by position. Reordering
  // `QUESTIONS` would put other text here.
  if (target === 'experience') return `${answers[1]}.\n${answers[2]}.`
  return answerTo(({ field }) => field === target)
}

/** Makes a new resume: an interview, a draft that the user corrects, and its publication on HH. */
export function builderEndpoints(clock: Clock): Endpoint[] {
  // Searches the person's own runs, so another user's id is not found. An id that isn't a number
  // becomes NaN, which equals nothing.
  const runOf = ({ builderRuns }: Person, { id }: Record<string, string>) =>
    builderRuns.find((run) => run.id === Number(id))

  return [
    endpoint('POST /resume-builder/runs', {
      operation: true,
      body: { target_role: text({ min: 2, max: 120 }), model },
      answer: async ({ body }, { builderRuns }) => {
        // The pause comes before the list is read. From there to `push` nothing awaits, so two
        // simultaneous requests can't both take the same last run or the same id.
        await clock.pause(THINKING_MS)
        const before = builderRuns.at(-1)
        if (before?.status === 'publishing') return refused('run_conflict')
        if (before && before.status !== 'published') before.supersede()
        const run = new BuilderRun(builderRuns.length + 1, body.target_role, body.model ?? null, clock)
        builderRuns.push(run)
        return { ok: true, run_id: run.id, model: run.model, turn: run.turn }
      },
    }),
    endpoint('GET /resume-builder/runs/active', {
      answer: (_, { builderRuns }) => {
        const run = builderRuns.at(-1)
        // A run published 59 minutes ago is still returned; after 61 minutes the answer is null,
        // and the builder can start afresh.
        const over = run?.status === 'published' && clock.now() - run.publishedAt > RECENT_MS
        return { ok: true, run: run && !over ? run.record() : null }
      },
    }),
    endpoint('GET /resume-builder/runs/:id', {
      answer: ({ params }, person) => {
        const run = runOf(person, params)
        return run ? { ok: true, run: run.record() } : refused('run_not_found')
      },
    }),
    endpoint('POST /resume-builder/runs/:id/turn', {
      operation: true,
      body: {
        answer: optional(text({ min: 1, max: 4000 })),
        skip: optional(flag()),
        finish: optional(flag()),
        model,
      },
      answer: async ({ body, params }, person) => {
        const run = runOf(person, params)
        if (!run) return refused('run_not_found')
        if (run.status !== 'interviewing') return refused('run_finished')
        run.model = body.model ?? run.model
        await clock.pause(THINKING_MS)
        // `finish` wins over an answer sent along with it. Without either, the run gets null,
        // which stands for a skipped question.
        if (body.finish) run.finish()
        else run.answer(body.answer ?? null)
        return { ok: true, turn: run.turn, asked: run.asked, max: QUESTIONS.length }
      },
    }),
    endpoint('POST /resume-builder/runs/:id/suggest', {
      operation: true,
      body: {
        target: oneOf('answer', 'title', 'skills', 'about', 'experience'),
        question: optional(text()),
        index: optional(whole(0)),
        draft: optional(record()),
        model,
      },
      answer: async ({ body, params }, person) => {
        const run = runOf(person, params)
        if (!run) return refused('run_not_found')
        if (++run.suggestions > MAX_SUGGESTIONS) return refused('suggest_limit')
        await clock.pause(THINKING_MS)
        return { ok: true, text: suggestion(run, body.target, body.question) }
      },
    }),
    endpoint('PUT /resume-builder/runs/:id/draft', {
      body: { draft: record() },
      answer: ({ body, params }, person) => {
        const run = runOf(person, params)
        if (!run) return refused('run_not_found')
        if (!run.draft) return refused('draft_missing')
        const malformed = problemsOf(DRAFT, body.draft, 'body')
        if (malformed.length) throw new Refusal(422, { detail: malformed })
        const draft = body.draft as unknown as Draft
        const errors = draftProblems(draft, new Date(clock.now()))
        if (errors.length) return { ...refused('draft_invalid'), errors }
        // Replaced only after both checks pass, so a rejected correction leaves the earlier draft
        // in place.
        run.draft = draft
        return { ok: true, draft }
      },
    }),
    endpoint('POST /resume-builder/runs/:id/publish', {
      answer: ({ params }, person) => {
        const run = runOf(person, params)
        const account = person.hhAccounts.active
        if (!run) return refused('run_not_found')
        if (!run.draft) return refused('draft_missing')
        if (run.status === 'publishing' || run.status === 'published') return refused('run_finished')
        // `writeDraft` guesses the level and leaves it unconfirmed, so the user has to confirm
        // every school first. A draft without schools passes.
        if (run.draft.education.some((school) => !school.level_confirmed))
          return refused('education_unconfirmed')
        if (!account) return refused('hh_session_required')
        if (!account.valid) return refused('session_expired')
        if (person.run?.alive) return refused('run_conflict')
        if (account.resumes.length >= MAX_RESUMES) return refused('resume_limit_reached')
        // Not awaited: the answer goes out at once, and the window learns the outcome by asking
        // for the run.
        void run.publish(account)
        return { ok: true }
      },
    }),
    endpoint('POST /resume-builder/runs/:id/select-resume', {
      answer: ({ params }, person) => {
        const url = runOf(person, params)?.resumeUrl
        // Looks through all accounts, since the active one may have changed after publication.
        const account = person.hhAccounts.all.find(({ resumes }) => resumes.some((each) => each.url === url))
        if (!url || !account) return refused('run_not_found')
        account.selectedResume = url
        return { ok: true }
      },
    }),
  ]
}
