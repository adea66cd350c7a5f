/** A test of the job board in one level and kind. */
export interface TestVariant {
  level: 'basic' | 'middle' | 'advanced'
  kind: 'theory' | 'practice'
  /** How the AI fares in it. */
  ends: TestOutcome
}

export type TestOutcome = 'passed' | 'failed' | 'unknown'

export const LEVEL_LABELS = { basic: 'Базовый', middle: 'Средний', advanced: 'Продвинутый' }
export const KIND_LABELS = { theory: 'Теория', practice: 'Практические задачи' }

const theory = (level: TestVariant['level']): TestVariant => ({ level, kind: 'theory', ends: 'passed' })
const practice = (level: TestVariant['level'], ends: TestOutcome): TestVariant => ({
  level,
  kind: 'practice',
  ends,
})

/** The job board's skill tests. */
export const SKILL_TESTS: readonly { name: string; variants: TestVariant[] }[] = [
  { name: 'SQL', variants: [theory('basic'), theory('middle'), practice('middle', 'failed')] },
  { name: 'Python', variants: [theory('basic'), theory('middle'), practice('advanced', 'unknown')] },
  { name: 'Анализ данных и основы математической статистики', variants: [theory('middle')] },
  { name: 'Английский язык', variants: [theory('basic'), theory('middle'), theory('advanced')] },
  { name: 'Excel', variants: [theory('basic'), practice('basic', 'passed')] },
]

/** The key of a variant in an account's results. */
export const variantKey = (name: string, { level, kind }: Pick<TestVariant, 'level' | 'kind'>) =>
  [name, level, kind].join(':')
