/*
 * Composes articles, posts and rewrites from fixed phrases and the author's own sentences, without
 * calling a model. `writeText` sorts the facts out of the sources and builds a text around them,
 * while `rewriteText` and `makePosts` work on the current text, cut into paragraphs and sentences.
 * Each written text comes with a few sentences for the author to check. The functions keep no
 * state, so the same brief gives the same result.
 */
import { type Phrases, phrasesFor } from './studioPhrases'

/** What the author has given for a text. */
export interface Brief {
  format: 'article' | 'post'
  language: 'ru' | 'en'
  tone: 'professional' | 'personal' | 'analytical'
  topic: string
  audience: string
  /**
   * Read only when an article is written; a blank one leaves the structure to `ownStructure`.
   */
  outline: string
  current_text: string
  sources: { text: string }[]
}

export type Instruction = 'shorten' | 'clarify' | 'tone'

export interface WrittenText {
  title: string
  body_markdown: string
  review_items: { text: string; reason: string }[]
}

const MAX_TITLE = 300
const MAX_POST = 1500

const paragraphsOf = (text: string) =>
  text
    .split(/\n\s*\n/)
    .map((part) => part.trim())
    .filter(Boolean)
/**
 * Closing quotes stay with their sentence, and a last piece without a full stop counts as one. An
 * empty text gives an empty list.
 */
const sentencesOf = (text: string) =>
  text.match(/[^.!?…]+(?:[.!?…]+["»”)]*|$)\s*/g)?.map((s) => s.trim()) ?? []
const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
const sentence = (text: string) => capital(/[.!?…]$/.test(text) ? text : `${text}.`)
/**
 * Headings and lists are told by how a paragraph begins, so a list counts as one from its first
 * line.
 */
const isProse = (paragraph: string) => !/^(#|- )/.test(paragraph)
/**
 * Question and exclamation marks stay, since they belong to a title; full stops and ellipses at
 * the end go.
 */
const titleOf = (topic: string) => capital(topic.trim().replace(/[.…]+$/, '')).slice(0, MAX_TITLE)

/** Whether a text is in this language: a stand-in doesn't translate. */
function isIn(language: Brief['language'], text: string): boolean {
  const letters = text.match(language === 'en' ? /[a-z]/gi : /[а-яё]/gi)
  // Spaces and digits count towards the length: “Файл открывали девять человек из 26.” has 28
  // Russian letters in 36 characters, which is enough. An empty text is in no language.
  return (letters?.length ?? 0) > text.length / 2
}

/**
 * Lines are divided before sentences, so a line without a full stop doesn't run into the next.
 * Pieces of 15 characters or fewer, or in another language, are dropped.
 */
const factsOf = ({ sources, language }: Brief): string[] =>
  sources
    .flatMap(({ text }) => text.split('\n').flatMap(sentencesOf))
    .filter((fact) => fact.length > 15 && isIn(language, fact))
    .map(sentence)

const toCheck = (facts: string[], phrases: Phrases) =>
  facts
    .filter((fact) => /\d/.test(fact))
    .slice(0, 3)
    .map((text) => ({ text, reason: phrases.reasonForNumbers }))

/**
 * Cuts the topic to 200 characters, which leaves room below `MAX_TITLE` for the words that the
 * first idea adds.
 */
export const proposeIdeas = ({ language, topic }: Brief) => ({
  ideas: phrasesFor(language).ideas(titleOf(topic).slice(0, 200)),
})

export const proposeOutline = ({ language, topic }: Brief) => ({
  title: titleOf(topic),
  sections: phrasesFor(language).outline,
})

export function writeText(brief: Brief): WrittenText {
  const phrases = phrasesFor(brief.language)
  const facts = factsOf(brief)
  const title = titleOf(brief.topic)
  const opening = phrases.openings[brief.tone]
  const items = facts.length
    ? toCheck(facts, phrases)
    : [{ text: phrases.withoutFacts, reason: phrases.reasonForMissingFacts }]
  if (brief.format === 'post') {
    // A post tells at most four facts, each as its own paragraph.
    const told = facts.length ? facts.slice(0, 4).join('\n\n') : phrases.withoutFacts
    const lesson = sentencesOf(phrases.lesson).slice(0, 2).join(' ')
    return {
      title,
      body_markdown: [opening, told, lesson, phrases.endings[0]].join('\n\n'),
      review_items: items,
    }
  }
  // `followOutline` divides by the number of blocks, so a blank outline must not reach it.
  const parts = brief.outline.trim() ? followOutline(brief.outline, facts) : ownStructure(phrases, facts)
  const body = [
    opening,
    ...parts,
    phrases.question(isIn(brief.language, brief.audience) ? brief.audience : ''),
  ].join('\n\n')
  return { title, body_markdown: body, review_items: items }
}

function ownStructure({ sections, ...phrases }: Phrases, facts: string[]): string[] {
  // Without facts, `first` is undefined and the request for the author's story takes its place. Up
  // to eight more facts become a list.
  const [first, ...others] = facts
  return [
    `## ${sections.start}`,
    first ?? phrases.withoutFacts,
    ...(others.length
      ? [
          `## ${sections.facts}`,
          phrases.beforeFacts,
          others
            .slice(0, 8)
            .map((fact) => `- ${fact}`)
            .join('\n'),
        ]
      : []),
    `## ${sections.lesson}`,
    phrases.lesson,
  ]
}

/** Writes out the author's plan and spreads the facts over it. */
function followOutline(outline: string, facts: string[]): string[] {
  const blocks = paragraphsOf(outline)
  // Rounded up so that no fact is lost: five facts over four blocks give 2, 2, 1 and 0.
  const share = Math.ceil(facts.length / blocks.length)
  return blocks.flatMap((block, index) => {
    // The first line of a block is its heading and the others are points, both without their
    // markers. “## Итог” followed by “- цифры” gives the heading “Итог” and the sentence “Цифры.”
    const [heading = '', ...points] = block.split('\n').map((line) => line.replace(/^[-#\s]+/, '').trim())
    const told = points.filter(Boolean).map(sentence).join(' ')
    const own = facts.slice(index * share, (index + 1) * share).join(' ')
    return [`## ${heading}`, told, own].filter(Boolean)
  })
}

/** The title is empty: a rewrite is not told the present one, which then stays. */
export function rewriteText(brief: Brief, instruction: Instruction): WrittenText {
  const phrases = phrasesFor(brief.language)
  const paragraphs = paragraphsOf(brief.current_text)
  const change = { shorten, clarify, tone: retell }[instruction]
  const body = change(paragraphs, phrases, brief).join('\n\n')
  // Picks the figures from the changed text, so a sentence that was cut is not listed.
  return { title: '', body_markdown: body, review_items: toCheck(sentencesOf(body).filter(isProse), phrases) }
}

/**
 * Removing a filler can leave a small letter at the start of a sentence, which is then raised:
 * “Actually, we stopped” becomes “We stopped”.
 */
const withoutFillers = (text: string, { fillers }: Phrases) =>
  text
    .replace(fillers, '')
    .replace(
      /(^|[.!?]\s+)(\p{Ll})/gu,
      (_all, before: string, letter: string) => before + letter.toUpperCase(),
    )

/** Keeps what carries each paragraph: its first sentences, and the first points of a list. */
function shorten(paragraphs: string[], phrases: Phrases): string[] {
  return paragraphs.map((paragraph) => {
    if (paragraph.startsWith('#')) return paragraph
    if (paragraph.startsWith('- ')) return paragraph.split('\n').slice(0, 3).join('\n')
    const sentences = sentencesOf(withoutFillers(paragraph, phrases))
    // Keeps the first half, rounded up: three sentences out of five, and the only one out of one.
    return sentences.slice(0, Math.max(1, Math.ceil(sentences.length / 2))).join(' ')
  })
}

/** Divides long sentences and long paragraphs. */
function clarify(paragraphs: string[], phrases: Phrases): string[] {
  return paragraphs.flatMap((paragraph) => {
    if (!isProse(paragraph)) return [paragraph]
    // Only sentences over 80 characters are divided, and `sentence` gives each piece a capital and
    // a full stop.
    const sentences = sentencesOf(withoutFillers(paragraph, phrases)).flatMap((long) =>
      long.length > 80 ? long.split(phrases.joints).map(sentence) : [long],
    )
    // Counted after the division: five sentences become paragraphs of three and two, while four
    // stay together.
    const half = Math.ceil(sentences.length / 2)
    return sentences.length > 4
      ? [sentences.slice(0, half).join(' '), sentences.slice(half).join(' ')]
      : [sentences.join(' ')]
  })
}

/** Gives the text the opening of its tone, in place of that of another tone. */
function retell(paragraphs: string[], phrases: Phrases, { tone }: Brief): string[] {
  const openings = Object.values(phrases.openings)
  // Also drops the opening of the requested tone, so repeating the rewrite doesn't double it. An
  // opening that the author has edited no longer matches and stays.
  return [phrases.openings[tone], ...paragraphs.filter((paragraph) => !openings.includes(paragraph))]
}

/** Makes three posts, each from another part of an article. */
export function makePosts(brief: Brief): { posts: WrittenText[] } {
  const phrases = phrasesFor(brief.language)
  const title = titleOf(brief.topic)
  // The first part collects what stands before any heading, under the title of the topic.
  const parts: { heading: string; paragraphs: string[] }[] = [{ heading: title, paragraphs: [] }]
  for (const paragraph of paragraphsOf(brief.current_text)) {
    if (paragraph.startsWith('#')) parts.push({ heading: paragraph.replace(/^#+\s*/, ''), paragraphs: [] })
    else parts.at(-1)?.paragraphs.push(paragraph)
  }
  // A heading with nothing under it gives no post.
  const told = parts.filter(({ paragraphs }) => paragraphs.length)
  // The endings set the number of posts, and each post closes with a different one.
  const posts = phrases.endings.map((ending, index) => {
    const { heading, paragraphs } = told[Math.min(index, told.length - 1)] ?? {
      heading: title,
      paragraphs: [],
    }
    // A short article has fewer parts than there are posts: the later ones then begin with a later paragraph.
    const own = index < told.length ? paragraphs : paragraphs.slice(index - told.length + 1)
    // When a short part has no later paragraph left, the post repeats the part from its beginning,
    // and its ending alone sets it apart.
    const text = fit(own.length ? own : paragraphs)
    return {
      title: heading || sentencesOf(text)[0] || '',
      body_markdown: `${text}\n\n${ending}`,
      review_items: toCheck(sentencesOf(text), phrases),
    }
  })
  return { posts }
}

/** As many paragraphs as a post can have. */
function fit(paragraphs: string[]): string {
  let text = ''
  for (const paragraph of paragraphs) {
    // The first paragraph is taken whatever its length. After one of 900 characters, another of
    // 700 would make 1,600 and is left out.
    if (text && text.length + paragraph.length > MAX_POST) break
    text += `${text && '\n\n'}${paragraph}`
  }
  return text
}
