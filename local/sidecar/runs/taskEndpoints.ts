/*
 * Adds the HTTP routes for tasks to the router. Each handler reads its input, and the scheduler
 * does the work. Creating, retrying and recovering wait for `prepareRun` first, so a failure there
 * leaves the scheduler untouched; cancelling does not wait.
 */
import { text } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { applyParams, networkingParams, newTask } from './runShapes'
import type { Scheduler } from './Scheduler'

export function taskEndpoints(routes: Router, sidecar: Sidecar, scheduler: Scheduler): void {
  routes
    .on('GET', '/tasks', () => ({
      ok: true,
      tasks: sidecar.userOrNull?.tasks ?? [],
      max_parallel: scheduler.maxParallel,
    }))
    .on('POST', '/tasks', async (call) => {
      // The outer body is read before `readParams`, which takes `params` from it by a cast without
      // a check of its own.
      const { kind, platform } = readBody(call, newTask)
      const params = readParams(call, kind)
      if (kind === 'networking' && platform !== 'linkedin') throw refuse(422, 'networking_is_linkedin_only')
      sidecar.requireBoard(platform)
      await sidecar.prepareRun()
      return { ok: true, task: scheduler.create(kind, platform, params) }
    })
    .on('POST', '/tasks/:id/cancel', ({ params }) => ({ ok: true, task: scheduler.cancel(params.id ?? '') }))
    .on('POST', '/tasks/:id/retry', async ({ params }) => {
      await sidecar.prepareRun()
      return { ok: true, task: scheduler.retry(params.id ?? '') }
    })
    .on('POST', '/tasks/:id/recover-resume', async (call) => {
      const { resume_path: path } = readBody(call, { resume_path: text({ min: 1 }) })
      await sidecar.prepareRun()
      return { ok: true, task: scheduler.recover(call.params.id ?? '', path) }
    })
}

function readParams(call: Call, kind: 'apply' | 'networking') {
  // Puts the nested `params` in place of the body, so that `readBody` can apply the shape that
  // belongs to the kind.
  const inner = { ...call, body: (call.body as { params: unknown }).params }
  return kind === 'apply' ? readBody(inner, applyParams) : readBody(inner, networkingParams)
}
