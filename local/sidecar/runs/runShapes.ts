/*
 * Describes the allowed fields and ranges of request bodies, for readBody to check. Shared groups
 * of fields are spread into the larger shapes, so a change to one group affects several requests.
 */
import { emptyOr, flag, listOf, oneOf, optional, record, text, whole } from '../../shared/fields'
import { BOARDS } from '../state/UserState'

/** The bodies of requests that start runs. Like the real sidecar, this one refuses unknown keys. */
const board = () => oneOf(...BOARDS)

/**
 * Leaving out a flag has different effects in applyProgram: without `easy_apply_dry_run`
 * applications are really sent, while an external form is submitted only if `external_dry_run` is
 * explicitly false.
 */
const linkedInOptions = {
  resume_path: optional(text({ min: 1 })),
  external_apply: optional(flag()),
  external_dry_run: optional(flag()),
  easy_apply_dry_run: optional(flag()),
}

const search = {
  query: text({ min: 1, max: 1000 }),
  target_vacancies: whole(1, 200),
  platform: board(),
}

export const runSettings = {
  speed: oneOf('careful', 'normal', 'fast'),
  random_skip: flag(),
  show_browser: flag(),
}

export const applyParams = {
  ...search,
  ...runSettings,
  ...linkedInOptions,
  use_cover_letter: flag(),
  filters: record(),
}

export const collectParams = { ...search, ...linkedInOptions }

export const reviewStart = {
  selected_ids: listOf(text()),
  use_cover_letter: flag(),
  resume_path: optional(text({ min: 1 })),
}

export const networkingParams = {
  mode: oneOf('discover', 'execute'),
  company: optional(text()),
  role: optional(text()),
  limit: optional(emptyOr(whole(1, 100))),
  sequence: optional(text()),
  vacancy_title: optional(text()),
  vacancy_url: optional(text()),
  dry_run: optional(flag()),
}

export const newTask = { kind: oneOf('apply', 'networking'), platform: board(), params: record() }
