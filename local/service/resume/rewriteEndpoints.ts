/*
 * Plans changes to a resume, writes them and takes them back. A preview changes nothing: it
 * returns proposed sections beside the current ones, and the client sends what it wants written.
 * Applying puts an edit with the former text at the front of the account's resumeEdits, and undo
 * hands the newest one not yet restored to rollBack. The version counter and the set of running
 * undos belong to the endpoints, not to a person.
 */
import { listOf, nullable, oneOf, optional, record, text, whole } from '../../shared/fields'
import { Refusal } from '../../shared/http'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { adviceOn } from './adviceOn'
import { type ResumeEdit, rollBack, WRITING_MS } from './history'
import { findResume, rewrite, type Sections, sectionsOf, wholeText } from './resumeText'

const PLANNING_MS = 4000
const READING_MS = 700

const KEYS = ['title', 'skills', 'about', 'experience'] as const

const model = () => nullable(text({ max: 100 }))
const resumeUrl = () => nullable(text({ max: 500 }))
const keys = () => nullable(listOf(oneOf(...KEYS)))

const NO_RESUME = { ok: false, error: 'Резюме на HH не открылось. Проверь вход в аккаунт HH.' }

/**
 * Experience is the number of jobs with a new description: a list of null, one description and
 * null gives 1. If it is 0, report and applied_sections both leave experience out, because 0 is
 * falsy.
 */
const summaryOf = ({ title, skills, about, experience }: Sections): ResumeEdit['sections'] => ({
  title: title !== undefined,
  skills: skills !== undefined,
  about: about !== undefined,
  ...(experience && { experience: experience.filter(Boolean).length }),
})

function report({ title, skills, about, experience }: ResumeEdit['sections']): string {
  const parts = [
    title && 'заголовок',
    skills && 'навыки',
    about && 'О себе',
    experience && `опыт (${experience})`,
  ]
  return `Обновлено: ${parts.filter(Boolean).join(', ')}.`
}

/** The latest edit that can still be undone. */
const undoable = ({ hhAccounts: { active } }: Person) =>
  active?.resumeEdits.find(({ source, restoredAt }) => source === 'pre_rewrite' && !restoredAt)

/** Plans of edits for a resume on HH, writing them there, and taking them back. */
export function rewriteEndpoints(clock: Clock): Endpoint[] {
  /** How often somebody has asked for another version. */
  let versions = 0
  /** Edits that are being undone. */
  const undoing = new Set<ResumeEdit>()

  return [
    endpoint('POST /rewrite/preview', {
      body: {
        resume_text: nullable(text({ max: 50_000 })),
        model: model(),
        resume_url: resumeUrl(),
        required_sections: keys(),
      },
      answer: async ({ body }, person) => {
        const resume = findResume(person.hhAccounts.active, body.resume_url)
        const read = body.resume_text ?? (resume && wholeText(resume))
        if (!read) return NO_RESUME
        const required = body.required_sections ?? []
        // Advice prepared for the resume counts only if the client sent no text of its own; any
        // other text is analysed afresh.
        const { plans, comments } = (!body.resume_text && resume?.advice) || adviceOn(read)
        // One section alone: the user has asked for another version of it.
        const version = required.length === 1 && ++versions % 2 ? 1 : 0
        // A copy, because the loop below writes into it and the plan may belong to the resume's
        // stored advice. The counter moves only for requests with exactly one key: the first gets
        // plan 1, the second plan 0, the third plan 1 again.
        const proposed: Sections = { ...plans[version] }
        const previous = resume && sectionsOf(resume)
        // A required section that the plan lacks is filled with the current text, so the client
        // still gets it.
        for (const key of required) Object.assign(proposed, { [key]: proposed[key] ?? previous?.[key] })
        await clock.pause(PLANNING_MS)
        return { ok: true, proposed, previous: previous ?? null, comments }
      },
    }),
    endpoint('POST /rewrite/preview/previous', {
      body: { section_keys: keys(), resume_url: resumeUrl() },
      answer: async ({ body }, person) => {
        const resume = findResume(person.hhAccounts.active, body.resume_url)
        if (!resume) return NO_RESUME
        await clock.pause(READING_MS)
        // Read after the pause, so that a change written during it is included.
        const now = sectionsOf(resume)
        return {
          ok: true,
          previous: Object.fromEntries((body.section_keys ?? KEYS).map((key) => [key, now[key]])),
        }
      },
    }),
    endpoint('POST /rewrite/apply', {
      body: { sections: record(), model: model(), resume_url: resumeUrl() },
      answer: async ({ body }, person) => {
        // Fetched before the pause, so the edit stays with this account even if the user switches
        // to another one meanwhile.
        const account = person.hhAccounts.active
        const resume = findResume(account, body.resume_url)
        if (!account || !resume) return NO_RESUME
        await clock.pause(WRITING_MS)
        const wanted = body.sections as Sections
        const sections = summaryOf(wanted)
        // Must be built before rewrite, which replaces the text that is saved here. Nothing is
        // awaited from here until the edit is in the list, so two simultaneous requests get
        // different ids, and each saves the text that its own write replaces.
        const edit: ResumeEdit = {
          id: Math.max(0, ...account.resumeEdits.map(({ id }) => id)) + 1,
          at: clock.now(),
          source: 'pre_rewrite',
          sections,
          restoredAt: null,
          before: { url: resume.url, sections: structuredClone(sectionsOf(resume)) },
        }
        rewrite(resume, wanted)
        // The newest edit must come first, because undoable takes the first match.
        account.resumeEdits.unshift(edit)
        return {
          ok: true,
          message: report(sections),
          applied_sections: KEYS.filter((key) => sections[key]),
          can_undo: true,
          snapshot_id: edit.id,
        }
      },
    }),
    endpoint('GET /resume/undo/status', {
      answer: (_, person) => {
        const edit = undoable(person)
        const can_undo = edit !== undefined && !undoing.has(edit)
        return { can_undo, snapshot_id: can_undo ? edit.id : null }
      },
    }),
    endpoint('POST /resume/undo', {
      body: { snapshot_id: optional(whole(1)) },
      answer: async ({ body }, person) => {
        // An edit stays undoable until rollBack sets restoredAt. A repeated request therefore gets
        // undo_in_progress during the pause and snapshot_mismatch afterwards. Without a
        // snapshot_id, the newest edit is meant.
        const edit = undoable(person)
        const account = person.hhAccounts.active
        if (!account || !edit || (body.snapshot_id ?? edit.id) !== edit.id) {
          const message = 'Это изменение уже откачено, или после него было другое. Проверь резюме на HH.'
          throw new Refusal(409, { ok: false, error: 'snapshot_mismatch', message })
        }
        if (undoing.has(edit)) {
          const message = 'Откат уже выполняется. Дождись результата.'
          throw new Refusal(409, { ok: false, error: 'undo_in_progress', message })
        }
        // Marked before the first await, so that no other request can get past the check above.
        undoing.add(edit)
        await clock.pause(WRITING_MS)
        // The mark goes and restoredAt is set without an await between them, so no request finds
        // the edit free again.
        undoing.delete(edit)
        rollBack(account, edit, clock.now())
        return { ok: true }
      },
    }),
  ]
}
