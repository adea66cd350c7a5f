/*
 * Plays out a skill test purely as a function of the clock. The constructor fixes the moment when
 * the queue ends, and status() compares it with the present to answer queued, running, no_resume
 * or done. The outcome is known from the start through the variant, but it reaches the account's
 * results only when status() is called after the last question, so somebody has to ask.
 */
import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import { drawPng } from '../pictures/png'
import { KIND_LABELS, LEVEL_LABELS, type TestVariant, variantKey } from './catalogue'

const QUEUE_MS = 3000
const QUESTION_MS = 900
const QUESTIONS = 20

/**
 * The counts agree with the bar drawn in status(): 17 of 20 is 0.85 and 9 of 20 is 0.45. Change
 * them together.
 */
const RESULT_TEXTS = {
  passed: 'Правильных ответов: 17 из 20. Отметка о навыке появилась в резюме.',
  failed: 'Правильных ответов: 9 из 20. Для зачёта нужно 14.',
  unknown: 'HH не показал результат. Он появится в резюме, когда проверка закончится.',
}

/** A skill test that the AI takes for the user. It has no timers: each call works out from the clock how far it is. */
export class SkillTestRun {
  readonly #startedAt: number
  readonly #name: string

  constructor(
    private readonly clock: Clock,
    private readonly account: HhAccount,
    private readonly test: string,
    private readonly variant: TestVariant,
  ) {
    this.#startedAt = clock.now() + QUEUE_MS
    this.#name = [test, LEVEL_LABELS[variant.level], KIND_LABELS[variant.kind]].join(' · ')
  }

  /**
   * Goes through status(), so reading it can also store the result of a run that has just ended.
   */
  get alive(): boolean {
    return ['queued', 'running'].includes(this.status().state)
  }

  status() {
    const stats = { test_name: this.#name }
    // Negative while queued, as the start lies ahead: 1 ms before it, floor gives -1. At 4500 ms
    // after it, 5 questions are answered and the progress is 25.
    const answered = Math.floor((this.clock.now() - this.#startedAt) / QUESTION_MS)
    if (answered < 0) return { state: 'queued', progress: 0, stats }
    if (!this.account.resumes.length) return { state: 'no_resume', progress: 0, stats }
    if (answered < QUESTIONS)
      return { state: 'running', progress: Math.round((answered / QUESTIONS) * 100), stats }
    const { ends } = this.variant
    // Each later call writes the same value again, so polling a finished run changes nothing more.
    this.account.skillTests[variantKey(this.test, this.variant)] = ends
    return {
      state: 'done',
      progress: 100,
      screenshot: resultPicture(ends === 'passed' ? 0.85 : 0.45),
      stats: {
        ...stats,
        passed_status: ends,
        questions_answered: QUESTIONS,
        result_text: RESULT_TEXTS[ends],
      },
    }
  }
}

/** A sketch of the job board's result page: a title, a bar for the share of right answers, and lines of text. */
function resultPicture(share: number): string {
  const [width, height, margin] = [480, 200, 32]
  const bars = [
    { y: 32, height: 18, width: 0.5, shade: 70 },
    { y: 76, height: 14, width: share, shade: 110 },
    { y: 120, height: 8, width: 0.9, shade: 190 },
    { y: 140, height: 8, width: 0.8, shade: 190 },
    { y: 160, height: 8, width: 0.35, shade: 190 },
  ]
  return drawPng(width, height, (x, y) => {
    const bar = bars.find((each) => y >= each.y && y < each.y + each.height)
    // Runs from 0 at x = 32 to 1 at x = 448, so a share of 0.85 fills the pixels up to x = 385.
    const across = (x - margin) / (width - 2 * margin)
    return bar && across >= 0 && across < bar.width ? bar.shade : 250
  })
}
