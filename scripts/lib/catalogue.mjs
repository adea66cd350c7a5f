import ts from 'typescript'

/**
 * The English catalogue of the interface: what an entry must be like, and in which part it lies.
 *
 * @typedef {{ key: string, english: string }} Entry
 * @typedef {{ area: string, text: string }} Problem
 */

export const PART_COUNT = 8

/** Marks that English keeps as they are, as often as the Russian text has them. */
const KEPT_MARKS = ['…', '·', '→', '←', '↶', '↗', '↑', '₽', '≈', '≤', '≥', '×', '~', '%', '−']

/** Their point belongs to the word, so an English text that writes the word out ends without it. */
const ABBREVIATION =
  /(^|[^а-яё])(дн|мин|сек|час|ч|мес|нед|г|гг|л|симв|руб|тыс|млн|шт|чел|др|пр|т\. ?[дпек]|ул|вак|откл)\.$/i

const PICTOGRAPH_FIRST = /^\p{Extended_Pictographic}\uFE0F?/u
const PICTOGRAPH_LAST = /\p{Extended_Pictographic}\uFE0F?$/u

/** The name that an interface in English gives to its Russian choice. */
const OWN_NAME = 'Русский'

/**
 * The key of a Russian text, as the translator makes it.
 * @param {string} source
 * @param {string} [context]
 */
export function catalogueKey(source, context) {
  const text = source.replace(/\s+/g, ' ').trim()
  return context ? `${context}::${text}` : text
}

/**
 * The part in which an entry lies: FNV-1a over the UTF-16 code units of its key.
 * @param {string} key
 */
export function partOf(key) {
  let hash = 2166136261
  for (let i = 0; i < key.length; i++) hash = Math.imul(hash ^ key.charCodeAt(i), 16777619)
  return (hash >>> 0) % PART_COUNT
}

/**
 * The sound entries of all areas, and what is wrong with the others. Areas may share a text, as long as they
 * agree on its English.
 * @param {{ area: string, json: string }[]} sources
 */
export function readEntries(sources) {
  /** @type {Map<string, Entry & { area: string }>} */
  const entries = new Map()
  /** @type {Problem[]} */
  const problems = []
  for (const { area, json } of sources) {
    const inArea = new Set()
    for (const [source, english] of membersOf(json, area)) {
      const key = catalogueKey(source)
      const known = entries.get(key)
      const wrong = entryProblems({ key, english })
      if (inArea.has(key)) wrong.push('stands twice in this file')
      else if (known && known.english !== english) {
        // Both areas hear of it: either may be the one that was just edited.
        wrong.push(`${known.area}.json has other English for it: ${JSON.stringify(known.english)}`)
        const text = `${JSON.stringify(key)}: ${area}.json has other English for it: ${JSON.stringify(english)}`
        problems.push({ area: known.area, text })
      }
      inArea.add(key)
      if (wrong.length === 0) entries.set(key, known ?? { key, english, area })
      problems.push(...wrong.map((problem) => ({ area, text: `${JSON.stringify(key)}: ${problem}` })))
    }
  }
  return { entries: [...entries.values()], problems }
}

/**
 * The members of a flat JSON object as they are written: `JSON.parse` would swallow a key that stands twice.
 * @param {string} json @param {string} area
 * @returns {[string, string][]}
 */
function membersOf(json, area) {
  try {
    JSON.parse(json)
  } catch (error) {
    throw new Error(`${area}.json is no valid JSON; nothing was written. ${String(error)}`, { cause: error })
  }
  const object = ts.parseJsonText(`${area}.json`, json).statements[0]?.expression
  if (!object || !ts.isObjectLiteralExpression(object)) throw new Error(`${area}.json must hold one object`)
  return object.properties.map((member) => {
    if (
      !ts.isPropertyAssignment(member) ||
      !ts.isStringLiteral(member.name) ||
      !ts.isStringLiteral(member.initializer)
    ) {
      throw new Error(`${area}.json must hold texts only`)
    }
    return [member.name.text, member.initializer.text]
  })
}

/**
 * The eight parts as the texts of their files.
 * @param {Iterable<Entry>} entries
 */
export function catalogueParts(entries) {
  const parts = Array.from({ length: PART_COUNT }, () => /** @type {[string, string][]} */ ([]))
  for (const { key, english } of entries) parts[partOf(key)]?.push([key, english])
  return parts.map((part) => {
    part.sort(([a], [b]) => (a < b ? -1 : 1))
    return `${JSON.stringify(Object.fromEntries(part), null, 2)}\n`
  })
}

/**
 * What is wrong with an entry, in words; nothing when it is fine.
 * @param {Entry} entry
 * @returns {string[]}
 */
export function entryProblems({ key, english }) {
  const russian = key.replace(/^[a-z]+(-[a-z]+)*::/, '')
  /** @type {string[]} */
  const problems = []
  const expect = (/** @type {boolean} */ fine, /** @type {string} */ problem) => {
    if (!fine) problems.push(problem)
  }

  expect(/[а-яё]/i.test(russian), 'the text to translate has no Russian letter and needs no entry')
  expect(english !== '', 'the English text is empty')
  expect(english === catalogueKey(english), 'stray space, line break or non-breaking space')
  expect(english === OWN_NAME || !/[а-яё]/i.test(english), 'Russian letters in the English text')

  const placeholders = placeholdersOf(russian)
  const filled = placeholdersOf(english)
  expect(
    placeholders.join() === filled.join(),
    `placeholders differ: ${placeholders.join(' ') || 'none'} became ${filled.join(' ') || 'none'}`,
  )
  expect(!/[{}]/.test(english.replace(/\{\w+\}/g, '')), 'a brace outside a placeholder')

  const mark = closingMark(russian)
  const englishMark = closingMark(english)
  expect(
    mark === englishMark || (ABBREVIATION.test(russian) && englishMark === ''),
    `closing mark: ${mark || 'none'} became ${englishMark || 'none'}`,
  )
  expect(!english.includes('...'), 'three full stops instead of …')
  expect(!/[«»„№]/.test(english), 'a Russian quotation mark or №')
  expect(!english.includes('"') || russian.includes('"'), 'straight quotation marks instead of “ ”')
  expect(!english.includes("'"), 'a straight apostrophe instead of ’')
  for (const sign of KEPT_MARKS) {
    expect(russian.split(sign).length === english.split(sign).length, `${sign} must be kept`)
  }
  expect(!/[\d}]–[\d{]/.test(russian) || english.includes('–'), 'a range keeps its en dash')
  for (const place of [PICTOGRAPH_FIRST, PICTOGRAPH_LAST]) {
    expect(place.exec(russian)?.[0] === place.exec(english)?.[0], 'a pictograph keeps its place')
  }
  return problems
}

/** @param {string} text */
function placeholdersOf(text) {
  return (text.match(/\{\w+\}/g) ?? []).sort()
}

/** The mark that ends a text; quotation marks may stand before or behind it. @param {string} text */
function closingMark(text) {
  return /[.?!:;…]$/.exec(text.replace(/[»”"]+$/, ''))?.[0] ?? ''
}
