/*
 * Starts a networking run by creating a task, and falls back to the direct start call when that
 * request is answered with 404. Both ways use one copy of the parameters and one start claim,
 * which is released however the attempt ends. Once the claim is held, failures become a message
 * and false.
 */
import { RUN_START_ERROR_RU } from '@/lib/runMessages'
import { type NetworkingParams, type SidecarClient, SidecarRequestError } from '@/lib/SidecarClient'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { plainCopy } from '@shared/utils/plainCopy'
import { wordsOf } from '@shared/utils/wordsOf'
import { init } from './connection'
import { markRunning, resetChannel, state, watchRunEnd } from './runChannel'
import { claimStarting } from './startMark'
import { beginInEpoch, beginInSession } from './storeEpoch'
import { createTask } from './taskRequests'

/** Starts a networking run on LinkedIn. Returns whether it started; on a failure it also shows a message. */
export async function startNetworking(wanted: NetworkingParams): Promise<boolean> {
  // A changed connection ends the attempt, but its failure is still shown as long as the user is
  // the same.
  const isCurrent = beginInEpoch()
  const isSameUser = beginInSession()
  const client = await init()
  if (!client || !isCurrent()) return false
  const release = claimStarting()
  if (!release) return false
  const fail = (message: string): false => {
    if (isSameUser()) useToast().error(message)
    return false
  }
  try {
    const params = plainCopy(wanted)
    try {
      const task = { kind: 'networking', platform: 'linkedin', params } as const
      const created = await createTask(client, task)
      if (created.task_id !== undefined) return true
      return fail(
        'error' in created
          ? refusalText(created.error, t('Не удалось добавить задачу.'))
          : t('Движок не вернул созданную networking-задачу.'),
      )
    } catch (error) {
      // Errors other than a sidecar's refusal go to the outer `catch`, which shows the general
      // message about the connection.
      if (!(error instanceof SidecarRequestError)) throw error
      if (error.status !== 404) return fail(refusalText(error.message, t('Не удалось добавить задачу.')))
    }
    // An old sidecar without the task scheduler.
    return isCurrent() && (await startLegacyNetworking(client, params, isCurrent, fail))
  } catch {
    return fail(t('Не удалось запустить. Проверь подключение к движку.'))
  } finally {
    release()
  }
}

async function startLegacyNetworking(
  client: SidecarClient,
  params: NetworkingParams,
  isCurrent: () => boolean,
  fail: (message: string) => false,
): Promise<boolean> {
  // The fallback can be empty: `run_active` contains no space, so the text is its message or the
  // code itself.
  if (state.running) return fail(refusalText('run_active', ''))
  resetChannel('networking', 'linkedin')
  // Begin watching before the request: the run may end before its start is answered, and
  // `markRunning` would then show a finished run as running.
  const hasEnded = watchRunEnd()
  const answer = await client.networkingStart(params)
  if (!isCurrent()) return false
  if (!answer.ok) return fail(refusalText(answer.error, t('Не удалось запустить.')))
  if (!hasEnded()) markRunning()
  return true
}

/** Shows the code itself when there is no message for it. A text with spaces stands for an answer without a code. */
const refusalText = (code: string | undefined, otherwise: string) =>
  code && !code.includes(' ') ? (wordsOf(RUN_START_ERROR_RU, code) ?? code) : otherwise
