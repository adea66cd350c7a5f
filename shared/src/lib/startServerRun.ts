import { answersRepeat, type Envelope } from '@shared/api'
import { t } from '@shared/i18n'
import { isRunGoing, recordApplyQueued } from './applyStatusStore'
import { isAnswerLost } from './isAnswerLost'

/**
 * The answer to a start was lost, and the user has tried again. The run that the first attempt began is over by now, so
 * the server has started nothing. The next attempt starts a new run.
 */
export class RunHasEnded extends Error {
  constructor() {
    super(t('Этот поиск уже был запущен, и запуск закончился. Чтобы начать новый, запусти ещё раз.'))
  }
}

/**
 * Sends a request that starts a run on the server. Returns null when the run is going, and the server's answer when it
 * has refused. Rejects with `RunHasEnded`, or when the request failed and there is no run.
 */
export async function startServerRun<T extends Envelope>(request: () => Promise<T>): Promise<T | null> {
  let answer: T
  try {
    answer = await request()
  } catch (failure) {
    if (isAnswerLost(failure) && (await isRunGoing())) return null
    throw failure
  }
  if (!answer.ok) return answer
  if (answersRepeat(answer) && (await isRunGoing()) === false) throw new RunHasEnded()
  recordApplyQueued()
  return null
}
