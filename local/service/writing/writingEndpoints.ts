import { flag, nullable, optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { sendEvents } from '../http/eventAnswer'
import type { Person } from '../people'

const THINKING_MS = 1500

const longText = () => nullable(text({ max: 50_000 }))
const model = () => nullable(text({ max: 100 }))

function letter({ settings }: Person, title: string, language: string): string {
  const name = settings.display_name
  return language === 'en'
    ? `Hello!\n\nI would like to apply for your vacancy. My field is “${title}”, and I am glad to tell more at an interview.\n\n${name}`.trim()
    : `Здравствуйте!\n\nМеня заинтересовала ваша вакансия. Моё направление — «${title}»: расскажу о похожих задачах и результатах на собеседовании.\n\n${name}`.trim()
}

const review = (title: string) => [
  `## ${title}: общее впечатление\n\nОпыт сильный, но его приходится искать между общими словами.`,
  '## Опыт\n\nОбязанности перечислены, а результатов нет. Добавь цифры: сколько отчётов, на сколько быстрее, сколько сэкономлено.',
  '## Навыки\n\nСписок из сорока навыков не читают. Оставь десять, которые есть в вакансиях твоей мечты.',
  '## Что сделать сегодня\n\n1. Перепиши первый абзац.\n2. Добавь по одному результату к каждому месту работы.\n3. Убери «коммуникабельность».',
]

/** Yields the text as it grows. Each event has the whole text so far. */
function* grow(paragraphs: string[]): Iterable<{ text: string }> {
  let written = ''
  for (const paragraph of paragraphs) {
    for (const word of paragraph.split(/(?<= )/)) {
      written += word
      if (written.length % 3 === 0) yield { text: written }
    }
    written += '\n\n'
    yield { text: written.trim() }
  }
}

/** AI texts: a cover letter as one answer, a resume review as a stream. */
export function writingEndpoints(clock: Clock): Endpoint[] {
  const titleOf = ({ hhAccounts: { active } }: Person, url?: string | null) =>
    (active?.resumes.find((resume) => resume.url === url) ?? active?.resumes[0])?.title

  return [
    endpoint('POST /cover-letter-prompt/fixed', {
      operation: true,
      body: { resume_text: longText(), model: model(), language: optional(text({ max: 10 })) },
      answer: async ({ body }, person) => {
        const title = titleOf(person) ?? body.resume_text?.trim().split('\n')[0]
        if (!title)
          return { ok: false, error: 'no_resume', message: 'Сначала подключи HH или вставь текст резюме.' }
        await clock.pause(THINKING_MS)
        return { ok: true, letter: letter(person, title, body.language ?? 'ru') }
      },
    }),
    endpoint('POST /roast', {
      operation: 'streamed',
      body: {
        resume_text: longText(),
        model: model(),
        preset: nullable(text({ max: 100 })),
        resume_url: nullable(text({ max: 500 })),
        is_retry: flag(),
      },
      answer: (call, person) => {
        const title = call.body.resume_text ? 'Резюме' : titleOf(person, call.body.resume_url)
        return sendEvents(call.response, title ? grow(review(title)) : [{ error: 'no_resume' }])
      },
    }),
  ]
}
