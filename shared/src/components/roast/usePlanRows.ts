import { computed, onScopeDispose, ref } from 'vue'
import type { ResumeSections } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { type RowKey, rowsIn } from './planChanges'
import { openChanges, type RoastRun } from './roastRun'
import { sectionLabel } from './sectionLabel'
import type { RoastPlan } from './useRoastPlan'

export interface PlanRowData {
  key: RowKey
  label: string
  /** The accessible names of the check box (`tick`) and of the editor (`field`). */
  tick: string
  field: string
  hint?: string
  /** Why this edit would not be written to HH; empty if it can be. */
  kept: string
  /** The current text on HH; null if it isn't known. */
  before: string | null
  /** The text that would be written to HH. */
  after: string
  /** The text in the editor. For skills it is exactly what the user has typed. */
  text: string
  /** The least number of lines in the editor. With 1 it accepts no line breaks. */
  lines: number
}

/** When a click ends an edit, rows may disappear. Wait until the click has reached its target. */
const AFTER_CLICK_MS = 300

/**
 * Returns the proposed edits as rows. Rows with the same text as on HH are left out, except for one that is being
 * edited and those that were applied before.
 */
export function usePlanRows(plan: RoastPlan, run: () => RoastRun) {
  const editing = ref<RowKey | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function onEditorFocus(key: RowKey): void {
    clearTimeout(timer)
    editing.value = key
  }

  function onEditorBlur({ target }: FocusEvent): void {
    timer = setTimeout(() => {
      // A `blur` event also comes when the user switches to another window. The editor then still has focus in this
      // one.
      if (document.activeElement !== target) editing.value = null
    }, AFTER_CLICK_MS)
  }

  const open = computed(() => rowsIn(openChanges(run())))
  const stays = (key: RowKey) => editing.value === key || run().appliedRows.has(key)

  function keptText({ key, after }: TextRow): string {
    if (!after.trim()) return t('Пустой текст не применится: на {p0} останется прежний', { p0: HH_SITE })
    return open.value.includes(key) ? '' : t('Уже на {p0}', { p0: HH_SITE })
  }
  const withKept = (row: TextRow): PlanRowData => ({ ...row, kept: keptText(row) })

  const rows = computed(() => {
    const changes = plan.effectiveProposed ?? {}
    const { proposed } = run()
    return (['title', 'skills', 'about'] as const)
      .filter((key) => changes[key] !== undefined || (stays(key) && proposed?.[key]))
      .map((key) => withKept(sectionRow(key, run())))
  })

  const jobRows = computed(() => {
    const changes = plan.effectiveProposed?.experience ?? []
    return (run().proposed?.experience ?? []).flatMap((job, index) =>
      job && (changes[index] || stays(index)) ? [withKept(jobRow(index, run()))] : [],
    )
  })

  return { rows, jobRows, onEditorFocus, onEditorBlur }
}

const FIELDS = {
  title: { tick: () => t('Применить заголовок'), field: () => t('Новый заголовок'), lines: 1 },
  skills: { tick: () => t('Применить навыки'), field: () => t('Новые навыки'), lines: 3 },
  about: { tick: () => t('Применить раздел О себе'), field: () => t('Новый текст О себе'), lines: 6 },
}

const asText = (value: ResumeSections['title' | 'skills' | 'about']): string | null =>
  Array.isArray(value) ? value.join(', ') : (value ?? null)

type TextRow = Omit<PlanRowData, 'kept'>

function sectionRow(key: keyof typeof FIELDS, { proposed, previous, skillsDraft }: RoastRun): TextRow {
  const { tick, field, lines } = FIELDS[key]
  const after = asText(proposed?.[key]) ?? ''
  const row = {
    key,
    tick: tick(),
    field: field(),
    lines,
    before: asText(previous?.[key]),
    after,
    text: after,
  }
  if (key !== 'skills') return { ...row, label: sectionLabel(key) }
  return {
    ...row,
    label: t('Навыки ({p0})', { p0: proposed?.skills?.length ?? 0 }),
    hint: t('Разделяй навыки запятыми или переносами строк.'),
    text: skillsDraft,
  }
}

function jobRow(index: number, { proposed, previous }: RoastRun): TextRow {
  const number = { p0: index + 1 }
  const after = proposed?.experience?.[index]?.description ?? ''
  const before = previous?.experience?.[index]
  return {
    key: index,
    label: t('Место №{p0}', number),
    tick: t('Применить место работы №{p0}', number),
    field: t('Новое описание места работы №{p0}', number),
    before: before ? (before.description ?? '') : null,
    after,
    text: after,
    lines: 4,
  }
}
