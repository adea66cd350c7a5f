import { randomBytes } from 'node:crypto'
import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import type { Draft } from './draft'
import { QUESTIONS } from './interview'
import { writeDraft } from './writeDraft'

const STAGE_MS = 900

/** What happens on HH during a publication. */
const STAGES = {
  queued: 'Ждём своей очереди',
  profile_scan: 'Читаем профиль',
  profile_experience: 'Сверяем места работы',
  profile_education: 'Сверяем образование',
  wizard_role: 'Выбираем профессию',
  wizard_professional_role: 'Уточняем специализацию',
  wizard_common: 'Заполняем обязательные поля',
  wizard_educations: 'Добавляем образование',
  wizard_keyskills: 'Добавляем навыки',
  wizard_experience: 'Переносим места работы',
  wizard_publish: 'Публикуем',
  sections: 'Дописываем «О себе» и зарплату',
}

/** The stage at which the publication fails for a role with the word “сбой”. */
const FAILING_STAGE = 'wizard_experience'

/** One resume from the first question to its publication on HH. */
export class BuilderRun {
  status: 'interviewing' | 'drafted' | 'publishing' | 'published' | 'failed' = 'interviewing'
  draft: Draft | null = null
  errorCode: string | null = null
  suggestions = 0
  publishedAt = 0
  #progress: { step: string; message: string; progress: number } | null = null
  /** In the order of the questions; null for a skipped one. */
  readonly #answers: (string | null)[] = []
  #resume: string | null = null

  constructor(
    readonly id: number,
    readonly role: string,
    public model: string | null,
    private readonly clock: Clock,
  ) {}

  /** The address of the published resume. */
  get resumeUrl(): string | null {
    return this.status === 'published' ? `https://hh.ru/resume/${this.#resume}` : null
  }

  /** The next question, or the finished draft. */
  get turn() {
    const question = this.draft ? undefined : QUESTIONS[this.#answers.length]
    return question ? { kind: 'question', ...question } : { kind: 'draft', draft: this.draft }
  }

  get asked(): number {
    return Math.min(this.#answers.length + 1, QUESTIONS.length)
  }

  answer(text: string | null): void {
    this.#answers.push(text)
    if (this.#answers.length === QUESTIONS.length) this.finish()
  }

  finish(): void {
    this.draft = writeDraft(this.role, this.#answers, new Date(this.clock.now()))
    this.status = 'drafted'
  }

  /** Ends the run because the user has started another. */
  supersede(): void {
    this.status = 'failed'
    this.errorCode = 'superseded'
  }

  /** Writes the resume to the HH account in the background. */
  async publish(account: HhAccount): Promise<void> {
    this.status = 'publishing'
    this.errorCode = null
    this.#resume ??= randomBytes(8).toString('hex')
    const stages = Object.entries(STAGES)
    const startedAt = this.clock.now()
    for (const [index, [step, message]] of stages.entries()) {
      this.#progress = { step, message, progress: Math.round((index / stages.length) * 100) }
      await this.clock.pause(startedAt + (index + 1) * STAGE_MS - this.clock.now())
      if (step === FAILING_STAGE && /сбой/i.test(this.role)) {
        this.status = 'failed'
        this.errorCode = 'wizard_unknown_screen'
        return
      }
    }
    this.#progress = { step: 'done', message: 'Готово', progress: 100 }
    this.status = 'published'
    this.publishedAt = this.clock.now()
    // At the end of the list: the first resume is the one that is used unless the user chooses another.
    const published = { url: `https://hh.ru/resume/${this.#resume}`, title: this.draft?.title ?? this.role }
    account.resumes = [...account.resumes, published]
  }

  record() {
    const transcript = QUESTIONS.slice(0, this.asked).flatMap(({ text }, index) => {
      const answer = this.#answers[index]
      return [{ role: 'assistant', text }, ...(answer ? [{ role: 'user', text: answer }] : [])]
    })
    return {
      id: this.id,
      status: this.status,
      target_role: this.role,
      model: this.model,
      draft: this.draft,
      transcript,
      error_code: this.errorCode,
      progress: this.#progress,
      hh_resume_hash: this.#resume,
      hh_resume_url: this.resumeUrl,
    }
  }
}
