import { newOperationId } from '@shared/api'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'

/** The user has ticked a criterion, or removed its tick. */
export interface ChecklistAction {
  token: string
  id: string
  checked: boolean
}

/** What the window keeps of a user's resume checklist. */
export interface ChecklistDraft {
  /** The ticked criteria, as the page last showed them. */
  checked: string[]
  /** Actions that the server hasn't confirmed yet, the oldest first. */
  pending: ChecklistAction[]
}

const VERSION = 3

export const checklistStorageKey = (owner: number) => `yvo_checklist_v3:${owner}`

/** Returns an empty draft if there is none, or none that can be read. */
export function readChecklistDraft(owner: number, validIds: ReadonlySet<string>): ChecklistDraft {
  const stored = quietly(
    () => JSON.parse(localStorage.getItem(checklistStorageKey(owner)) ?? 'null') as unknown,
  )
  if (!isRecord(stored) || stored.version !== VERSION) return { checked: [], pending: [] }
  const { checked, pending } = stored
  if (!Array.isArray(checked) || !Array.isArray(pending)) return { checked: [], pending: [] }
  const isValidId = (id: unknown): id is string => typeof id === 'string' && validIds.has(id)
  const isAction = (entry: unknown): entry is ChecklistAction =>
    isRecord(entry) &&
    typeof entry.token === 'string' &&
    isValidId(entry.id) &&
    typeof entry.checked === 'boolean'
  return { checked: checked.filter(isValidId), pending: pending.filter(isAction) }
}

export function writeChecklistDraft(owner: number, { checked, pending }: ChecklistDraft): void {
  const stored = JSON.stringify({ version: VERSION, checked, pending })
  quietly(() => localStorage.setItem(checklistStorageKey(owner), stored))
}

/** Returns the ticked criteria after these actions. */
export function applyChecklistActions(
  checked: Iterable<string>,
  actions: readonly ChecklistAction[],
): Set<string> {
  const result = new Set(checked)
  for (const action of actions) {
    if (action.checked) result.add(action.id)
    else result.delete(action.id)
  }
  return result
}

export function newChecklistAction(id: string, checked: boolean): ChecklistAction {
  return { token: newOperationId(), id, checked }
}
