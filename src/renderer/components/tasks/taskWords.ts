/*
 * Derives the texts of a task's card and the page that it leads to from the raw fields of a task.
 * Codes are worded by the tables in taskCodes, and several sources are tried in a fixed order
 * until one gives a text. Most results depend on the task alone, but the advice after a check also
 * reads the run store, and sign-in problems depend on whether a new session has been noted since.
 * Counters come untyped from the sidecar, so they pass through one helper before they are shown.
 */
import { hasNewSession } from '@/lib/boardSessions'
import type { SidecarTask } from '@/lib/SidecarClient'
import { networkingTitle, searchText, taskParams } from '@/lib/taskParams'
import { isTaskActive, isTaskQueued, isTaskRecovered, latestTask, useRunStore } from '@/stores/run'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { countText } from '@shared/utils/countText'
import { numberText } from '@shared/utils/localeText'
import { pluralRu } from '@shared/utils/pluralRu'
import { pluralVacancies } from '@shared/utils/pluralVacancies'
import { wordsOf } from '@shared/utils/wordsOf'
import { ENGINE_STATE_LABEL, explainCode, SIGN_IN_CODES, STATE_LABEL } from './taskCodes'

/** The texts of a task's card. For an empty one, the card leaves the line out. */

type Counters = Record<string, unknown>

/** True for a LinkedIn run that fills in the forms and sends nothing. */
const isCheck = (task: SidecarTask) =>
  task.platform === 'linkedin' && taskParams(task).easy_apply_dry_run === true

/**
 * Networking tasks are named by their mode and scope, so they leave before the search text is
 * read. A check carries a prefix, as in "Проверка без отправки · QA", to tell it from a run that
 * sends.
 */
export function titleOf(task: SidecarTask): string {
  if (task.kind === 'networking') return networkingTitle(task)
  const query = searchText(task) ?? t('Без поискового запроса')
  return isCheck(task) ? t('Проверка без отправки · {p0}', { p0: query }) : query
}

/** Returns the target of a task, such as "20 вакансий". */
export function targetLabel(task: SidecarTask): string {
  const { mode, limit, target_vacancies: target } = taskParams(task)
  if (task.kind === 'networking') {
    // Sending invites shows no target, even when the task has a limit.
    if (mode === 'execute' || typeof limit !== 'number') return ''
    return countText(limit, t('контакт'), t('контакта'), t('контактов'))
  }
  // A target of 21 gives "21 вакансия": the noun follows the number. A target that is missing or
  // not a number gives an empty text.
  return typeof target === 'number' ? `${numberText(target)} ${pluralVacancies(target)}` : ''
}

export function stateLabel(task: SidecarTask): string {
  // Comes first because a recovered task may still have the state "failed", which would otherwise
  // be shown as an error.
  if (isTaskRecovered(task)) return t('Восстановлена')
  const { state, state_label: step } = task
  // A step counts only while the task is active or queued. A failed task may still carry the step
  // "running", and its label must be "Ошибка".
  if (step && (isTaskActive(task) || isTaskQueued(task))) {
    return wordsOf(ENGINE_STATE_LABEL, step) ?? wordsOf(STATE_LABEL, step) ?? step
  }
  return wordsOf(STATE_LABEL, state) ?? state
}

/** Returns what the user has to do. The sidecar usually sends a text for that. */
export function attentionOf({ attention, platform }: SidecarTask): string {
  // A plain string is itself the text, and a missing attention ends here too, so the fields below
  // are read only from an object.
  if (!attention || typeof attention === 'string') return t(attention ?? '')
  const { type, message, detail, title } = attention
  // The first non-empty text wins, then the explanation of the type, then a general request. With
  // an empty message and the type "network", the network explanation is shown; an empty object
  // gets the general request.
  return (
    t([message, detail, title].find((text) => typeof text === 'string' && text) ?? '') ||
    (typeof type === 'string' && explainCode(platform, type)) ||
    t('Открой рабочее окно браузера и заверши действие.')
  )
}

/** Returns why a task waits or has stopped. */
export function issueOf(task: SidecarTask): string {
  if (isTaskRecovered(task)) {
    return t('Задача восстановлена с новым резюме — продолжение идёт отдельной задачей.')
  }
  const { platform, waiting_reason: reason, error } = task
  // Checked before the codes are explained, or the card would go on asking for a sign-in that has
  // already happened.
  if (error === 'auth_required' && hasNewSession(task)) {
    return t('Вход в {p0} обновлён — задачу можно повторить.', { p0: PLATFORM_LABEL[platform] })
  }
  // The waiting reason goes before the error: a queued task with "platform_lane_busy" and an error
  // "network" tells what it waits for now.
  return explainCode(platform, reason) || explainCode(platform, error) || attentionOf(task)
}

/** Returns the page on which the user can do something about the task. */
export function pageOf(task: SidecarTask): string {
  // The home page is where the user signs in to a job board. As in issueOf, the waiting reason
  // hides the error, and once there is a new session the task leads to its own page again.
  if (SIGN_IN_CODES.includes(task.waiting_reason || task.error) && !hasNewSession(task)) return '/'
  return task.kind === 'networking' ? '/networking' : '/run'
}

export function statsText(task: SidecarTask): string {
  if (task.kind === 'networking') return networkingStats(task)
  if (isCheck(task)) {
    // The result replaces the stats as a whole and is not merged with them, so a counter that it
    // lacks shows as 0 even if the stats have it.
    const counters = task.result ?? task.stats ?? {}
    return t('{p0} готово · {p1} нужны ответы · {p2} нужно резюме · {p3} {p4}', {
      p0: numberText(count(counters.checked)),
      p1: numberText(count(counters.needs_input)),
      p2: numberText(count(counters.resume_needed)),
      ...errorCount(counters),
    })
  }
  // Without stats there is no line at all, whereas empty stats give a line of zeros.
  if (!task.stats) return ''
  const applied = count(task.stats.applied)
  return t('{p0} {p1} · {p2} пропущено · {p3} {p4}', {
    p0: numberText(applied),
    p1: pluralRu(applied, t('отклик'), t('отклика'), t('откликов')),
    p2: numberText(count(task.stats.skipped)),
    ...errorCount(task.stats),
  })
}

/** Tells how to send the applications that a check has found ready. */
export const sendingText = () =>
  useRunStore().easyApplyDryRun
    ? t('Чтобы отправить отклики, выключи «Проверить без отправки» и запусти ещё раз.')
    : t('Чтобы отправить отклики, запусти ещё раз.')

/** Returns what the user can do next: after a later run on LinkedIn, a check no longer says it. */
export function nextStepOf(task: SidecarTask): string {
  // A check that found nothing ready, or has no result yet, has nothing to send.
  if (!isCheck(task) || !count(task.result?.checked)) return ''
  // Takes every LinkedIn application run and not just checks, so a later run that really sends
  // also silences the advice of an older check.
  const runs = useRunStore().tasks.filter(({ platform, kind }) => platform === 'linkedin' && kind === 'apply')
  return latestTask(runs)?.task_id === task.task_id ? sendingText() : ''
}

function networkingStats({ result, stats }: SidecarTask): string {
  const reasons = result?.skip_reasons
  // The counters of a networking result are under its skip reasons. When present they replace the
  // stats: 4 discovered there wins over 9 in the stats.
  const counters = (typeof reasons === 'object' && reasons ? reasons : (stats ?? {})) as Counters
  const found = count(counters.discovered)
  const invites = count(counters.invites_sent)
  const followUps = count(counters.followups_sent)
  const checked = count(counters.dry_run)
  // A zero counter stays 0 and is filtered out, so 4 found and 2 invites give "4 найдено · 2
  // инвайта" with nothing about follow-ups.
  return [
    found && t('{p0} найдено', { p0: numberText(found) }),
    invites && countText(invites, t('инвайт'), t('инвайта'), t('инвайтов')),
    followUps && `${numberText(followUps)} follow-up`,
    checked && `${numberText(checked)} dry-run`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * The keys are the placeholders of both messages in statsText, which spread this object. Renaming
 * them here means changing those messages too.
 */
function errorCount(counters: Counters) {
  const errors = count(counters.errors)
  return { p3: numberText(errors), p4: pluralRu(errors, t('ошибка'), t('ошибки'), t('ошибок')) }
}

/**
 * Anything but a number counts as 0, so callers can pass missing fields directly.
 */
const count = (value: unknown) => (typeof value === 'number' ? value : 0)
