/*
 * Reviews a resume with regular expressions alone. The text is split into sentences, those with
 * stock phrases are set apart, and figures and tool names are collected. These findings decide
 * which parts the review has and what the two plans propose, so the same text gets the same advice
 * each time.
 */
import type { Advice, Sections } from './resumeText'

/**
 * Has no g flag, because test() would then remember its position from one sentence to the next and
 * could miss a match.
 */
const EMPTY_WORDS =
  /ответственн|коммуникабельн|стрессоустойчив|целеустремл|быстро (?:уч|обуч)|стабильн\S* компани|дружн\S* коллектив/i
/**
 * JavaScript must stand before Java: the first alternative that fits wins, and “JavaScript” would
 * be found as “Java”.
 */
const TOOLS =
  /SQL|Python|Excel|Tableau|Power BI|ClickHouse|PostgreSQL|JavaScript|TypeScript|React|Vue|Java|Go|Docker|Linux|Figma|Photoshop|1С|Jira|CRM/gi
const LONG_TEXT = 3000

const sentencesOf = (text: string) => text.split(/(?<=[.!?])\s+|\n+/).filter((sentence) => sentence.trim())

/** Reviews any text of a resume: what anybody can see who reads it for ten seconds. */
export function adviceOn(text: string): Advice {
  const sentences = sentencesOf(text)
  const empty = sentences.filter((sentence) => EMPTY_WORDS.test(sentence))
  const useful = sentences.filter((sentence) => !empty.includes(sentence))
  // Digits with spaces between them are one figure: “180 000” counts once, “3 дня, 4 часа” twice.
  const figures = text.match(/\d[\d\s]*(?:%|₽|млн|тыс)?/g)?.length ?? 0
  const tools = [...new Set(text.match(TOOLS))]

  const parts = [
    `## Коротко\n${
      figures > 3
        ? 'Видно, что ты делаешь и сколько. Осталось убрать лишнее, чтобы это заметили сразу.'
        : 'Понятно, чем ты занимаешься, но непонятно, что от этого меняется. Рекрутер запомнит результат, а не обязанности.'
    }`,
    empty[0] &&
      `## Слова, которые есть у всех\n«${empty[0].trim().replace(/[.!]$/, '')}» — это можно написать в любом резюме, поэтому в твоём оно ничего не говорит. Замени одним фактом, который это *доказывает*.`,
    figures <= 3 &&
      '## Цифры\nИх почти нет. Сколько клиентов, заказов, отчётов, людей в команде? На сколько быстрее или дешевле стало после тебя? Хватит **одной цифры на место работы**.',
    tools.length > 0 &&
      `## Инструменты\n${tools.slice(0, 5).join(', ')} — по этим словам тебя ищут. Поставь их в заголовок и в навыки, а не только в текст.`,
    text.length > LONG_TEXT &&
      '## Длина\nСлишком много, чтобы прочитать целиком. Подробно опиши два последних места, остальным хватит по строке.',
    '## С чего начать\nПерепиши последнее место работы по схеме *что было, что стало, в цифрах*. Остальное подтянется.',
  ]

  // Gets only the sections for which something was found, since a missing section leaves the
  // resume as it is.
  const plan: Sections = {}
  const about = useful.slice(0, 4).join(' ').trim()
  if (about) plan.about = about
  if (tools.length > 0) plan.skills = tools
  return {
    review: parts.filter(Boolean).join('\n\n'),
    comments: 'Общие слова убраны, факты остались. Цифры за тобой: их больше никто не знает.',
    plans: [plan, { ...plan, ...(plan.skills && { skills: plan.skills.toReversed() }) }],
  }
}
