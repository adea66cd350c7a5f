/*
 * Streams reviews of a resume as events whose text grows by a few words at a time. Both POST
 * routes first settle which text is read, then find a review for it and pass the two to send. That
 * pauses, streams the events and adds the review to person.reviews if the stream was completed.
 * Problems noticed before the stream begins are answered with ok false instead.
 */
import type { ServerResponse } from 'node:http'
import { flag, nullable, text } from '../../shared/fields'
import { HANDLED } from '../../shared/http'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { BREAK_OFF, sendEvents } from '../http/eventAnswer'
import type { Person } from '../people'
import { adviceOn } from './adviceOn'
import { findResume, wholeText } from './resumeText'

const READING_MS = 1200
const WORDS_PER_EVENT = 4

const PRESETS = [
  { id: 'it', label: 'IT и разработка' },
  { id: 'marketing', label: 'Маркетинг и продажи' },
  { id: 'finance', label: 'Финансы и бухгалтерия' },
  { id: 'design', label: 'Дизайн' },
  { id: 'management', label: 'Менеджмент и PM' },
  { id: 'universal', label: 'Универсальный' },
]

/**
 * A word in the user's own prompt makes a review end badly, so that every end can be seen in the window: “лимит” is a
 * refusal, “сбой” an error in the middle, “обрыв” a broken connection, after which the offered retry succeeds.
 */
const TROUBLE = /лимит|сбой|обрыв/i

/**
 * Taken from the second parameter of sendEvents, so that it follows that signature, BREAK_OFF
 * included.
 */
type Event = Parameters<typeof sendEvents>[1] extends Iterable<infer T> ? T : never

/** Yields the text as it grows. Each event has the whole text so far. */
function* grow(review: string, trouble?: string): Iterable<Event> {
  // Cuts before each word and leaves the whitespace on the word before it, so that joining the
  // pieces restores the line breaks of the markup.
  const words = review.split(/(?<=\s)(?=\S)/)
  // Ten words give events with 4 and 8 words, and the full text follows after the loop. With
  // trouble, the 4 words pass because they are less than half, and the stream ends right after the
  // 8. A review of four words or fewer skips the loop, and the trouble with it.
  for (let count = WORDS_PER_EVENT; count < words.length; count += WORDS_PER_EVENT) {
    yield { text: words.slice(0, count).join('').trimEnd() }
    if (!trouble || count < words.length / 2) continue
    yield trouble === 'обрыв' ? BREAK_OFF : { error: 'Нейросеть перестала отвечать. Попробуй ещё раз.' }
    return
  }
  yield { text: review }
}

/** Reviews of resumes by an AI, as streams. Finished ones are kept. */
export function reviewEndpoints(clock: Clock): Endpoint[] {
  async function send(
    response: ServerResponse,
    person: Person,
    { resume, review, events = grow(review) }: { resume: string; review: string; events?: Iterable<Event> },
  ) {
    await clock.pause(READING_MS)
    const end = await sendEvents(response, events)
    // Worked out after the stream, because another review may have been added in the meantime. The
    // 0 makes the first id 1.
    const id = Math.max(0, ...person.reviews.map((known) => known.id)) + 1
    // Goes to the front, since the history is paged from the newest. A stream that broke off
    // leaves no review behind.
    if (end === HANDLED) person.reviews.unshift({ id, at: clock.now(), resume, text: review })
    return end
  }

  return [
    endpoint('GET /roast/presets', { answer: () => ({ presets: PRESETS, default: 'it' }) }),
    endpoint('POST /roast', {
      operation: 'streamed',
      body: {
        resume_text: nullable(text({ max: 50_000 })),
        model: nullable(text({ max: 100 })),
        preset: nullable(text({ max: 100 })),
        resume_url: nullable(text({ max: 500 })),
        is_retry: flag(),
      },
      answer: ({ body, response }, person) => {
        const resume = findResume(person.hhAccounts.active, body.resume_url)
        const read = body.resume_text ?? (resume && wholeText(resume))
        if (!read) return { ok: false, error: 'Резюме на HH не открылось. Проверь вход в аккаунт HH.' }
        // A retry ignores the trigger words; otherwise the same prompt would make it fail again.
        const trouble = body.is_retry
          ? undefined
          : TROUBLE.exec(person.settings.roast_prompt)?.[0].toLowerCase()
        if (trouble === 'лимит')
          return { ok: false, error: 'Прожарки на сегодня закончились. Следующая будет доступна завтра.' }
        // The resume's own advice is about the text on HH, so it is passed over when the client
        // has sent a text.
        const { review } = (!body.resume_text && resume?.advice) || adviceOn(read)
        return send(response, person, { resume: read, review, events: grow(review, trouble) })
      },
    }),
    endpoint('POST /roast/upload', {
      operation: 'streamed',
      file: true,
      answer: ({ file, response }, person) => {
        if (!file?.bytes) return { ok: false, error: 'Файл пустой. Сохрани резюме в PDF ещё раз.' }
        const example = findResume(person.hhAccounts.active, null)
        const read = example
          ? wholeText(example)
          : 'Менеджер проектов. Веду проекты и отвечаю за сроки и бюджет.'
        const review = `Местный сервис не умеет читать PDF, поэтому разбирает вместо файла резюме-пример.\n\n${adviceOn(read).review}`
        // The text that was read goes out before the review, so the client learns what the review
        // is about.
        const events = [{ source: { kind: 'pdf', text: read } }, ...grow(review)]
        return send(response, person, { resume: read, review, events })
      },
    }),
  ]
}
