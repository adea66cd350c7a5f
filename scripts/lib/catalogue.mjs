import ts from 'typescript'

/**
 * Rules for the entries of the English catalogue, and for its division into parts.
 *
 * @typedef {{ key: string, english: string }} Entry
 * @typedef {{ area: string, text: string }} Problem
 */

const PART_COUNT = 8

/** Characters that must occur equally often in the Russian and the English text. */
const KEPT_MARKS = ['…', '·', '→', '←', '↶', '↗', '↑', '₽', '≈', '≤', '≥', '×', '~', '%', '−']

/**
 * Russian abbreviations that end with a full stop. The English text may spell the word out, without a full stop.
 */
const ABBREVIATION =
  /(^|[^а-яё])(дн|мин|сек|час|ч|мес|нед|г|гг|л|симв?|руб|тыс|млн|шт|чел|др|пр|т\. ?[дпек]|ул|вак|ваканс|откл)\.$/i

const PICTOGRAPH_FIRST = /^\p{Extended_Pictographic}\uFE0F?/u
const PICTOGRAPH_LAST = /\p{Extended_Pictographic}\uFE0F?$/u

/** The language picker shows this name in both languages. */
const OWN_NAME = 'Русский'

/**
 * Returns the catalogue key of a Russian text, as the translator does.
 * @param {string} source
 * @param {string} [context]
 */
export function catalogueKey(source, context) {
  const text = source.replace(/\s+/g, ' ').trim()
  return context ? `${context}::${text}` : text
}

/**
 * Returns the number of the part that contains an entry: an FNV-1a hash over the UTF-16 code units of its key.
 * @param {string} key
 */
export function partOf(key) {
  let hash = 2166136261
  for (let i = 0; i < key.length; i++) hash = Math.imul(hash ^ key.charCodeAt(i), 16777619)
  return (hash >>> 0) % PART_COUNT
}

/**
 * Returns the valid entries of all areas and the problems of the others. Several areas may contain the same text if
 * they translate it in the same way.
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
        // Report it for both areas, since either one may be the one that was just edited.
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
 * Returns the members of a flat JSON object, including duplicate keys, which `JSON.parse` would drop.
 * @param {string} json
 * @param {string} area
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
 * Returns the file contents of the eight parts.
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
 * Returns a description of each problem in an entry.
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

/** Returns the punctuation mark at the end of a text, ignoring quotation marks. @param {string} text */
function closingMark(text) {
  return /[.?!:;…]$/.exec(text.replace(/[»”"]+$/, ''))?.[0] ?? ''
}
