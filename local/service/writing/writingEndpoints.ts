/*
 * Writes a cover letter from a template in Russian or English. The letter is built around one
 * title, taken from the active account's resume or else from the pasted text, and signed with the
 * display name from the settings.
 */
import { nullable, optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'

const THINKING_MS = 1500

const longText = () => nullable(text({ max: 50_000 }))
const model = () => nullable(text({ max: 100 }))

function letter({ settings }: Person, title: string, language: string): string {
  const name = settings.display_name
  // Trimming removes the blank lines at the end when the display name is empty.
  return language === 'en'
    ? `Hello!\n\nI would like to apply for your vacancy. My field is “${title}”, and I am glad to tell more at an interview.\n\n${name}`.trim()
    : `Здравствуйте!\n\nМеня заинтересовала ваша вакансия. Моё направление — «${title}»: расскажу о похожих задачах и результатах на собеседовании.\n\n${name}`.trim()
}

/** Cover letters by an AI. */
export function writingEndpoints(clock: Clock): Endpoint[] {
  // Without a matching address it takes the first resume, as it does for the call below, which
  // passes none.
  const titleOf = ({ hhAccounts: { active } }: Person, url?: string | null) =>
    (active?.resumes.find((resume) => resume.url === url) ?? active?.resumes[0])?.title

  return [
    endpoint('POST /cover-letter-prompt/fixed', {
      operation: true,
      body: { resume_text: longText(), model: model(), language: optional(text({ max: 10 })) },
      answer: async ({ body }, person) => {
        // The text is trimmed before it is split, so blank lines at its start don't hide the
        // title.
        const title = titleOf(person) ?? body.resume_text?.trim().split('\n')[0]
        if (!title)
          return { ok: false, error: 'no_resume', message: 'Сначала подключи HH или вставь текст резюме.' }
        await clock.pause(THINKING_MS)
        return { ok: true, letter: letter(person, title, body.language ?? 'ru') }
      },
    }),
  ]
}
