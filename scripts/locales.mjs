/**
 * Builds the English catalogue of the interface.
 *
 *   npm run locales                      checks the entries in shared/src/locales/sources and writes the catalogue
 *   npm run locales -- AREA …            the same, but reports only problems in these areas
 *   npm run locales -- --check [PATH …]  writes nothing; lists texts (in these paths) without an entry,
 *                                        and unused entries
 */
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { catalogueParts, readEntries } from './lib/catalogue.mjs'
import { filesBelow, HOST, NEIGHBOURS, textsBelow, WINDOW } from './lib/interfaceTexts.mjs'
import { ROOT } from './lib/paths.mjs'

const SOURCES = 'shared/src/locales/sources'
const PARTS = 'shared/src/locales/en'
/** Entries for all areas. They may be unused. */
const STOCK = 'common'

const args = process.argv.slice(2)
const check = args.includes('--check')
const wanted = args.filter((arg) => !arg.startsWith('--')).map((arg) => arg.replace(/\/$/, ''))

const { entries, problems } = readEntries(
  filesBelow(SOURCES, /\.json$/).map((file) => ({ area: basename(file, '.json'), json: read(file) })),
)
const reported =
  check || wanted.length === 0 ? problems : problems.filter(({ area }) => wanted.includes(area))
for (const { area, text } of reported) console.error(`${SOURCES}/${area}.json: ${text}`)
let failed = reported.length > 0

const parts = catalogueParts(entries).map((text, i) => ({ file: `${PARTS}/part-${i}.json`, text }))
const stale = parts.filter(({ file, text }) => !existsSync(join(ROOT, file)) || read(file) !== text)
if (check) {
  if (stale.length > 0) console.error('The catalogue is older than its sources: npm run locales')
  failed = listCoverage() || stale.length > 0 || failed
} else {
  for (const { file, text } of stale) write(file, text)
  console.log(`${entries.length} entries, ${stale.length} of ${parts.length} parts written`)
}
process.exitCode = failed ? 1 : 0

/** Prints missing and unused entries. Returns whether a text that is passed to `t` has no entry. */
function listCoverage() {
  const known = new Set(entries.map(({ key }) => key))
  const used = new Set()
  const untranslated = new Map()
  const outside = new Map()
  for (const { key, file, line, translated } of textsBelow([...WINDOW, ...NEIGHBOURS, ...HOST])) {
    used.add(key)
    const shown = WINDOW.some((folder) => file.startsWith(`${folder}/`))
    const asked = wanted.length === 0 || wanted.some((path) => file === path || file.startsWith(`${path}/`))
    if (!shown || !asked || known.has(key)) continue
    const list = translated ? untranslated : outside
    if (!list.has(key)) list.set(key, `${file}:${line}`)
  }
  for (const key of untranslated.keys()) outside.delete(key)

  print('No English entry:', untranslated)
  print('Russian outside `t`, without an entry. It needs one if a variable takes it to `t`:', outside)
  if (wanted.length === 0) {
    const isUsed = (/** @type {string} */ key) => used.has(key) || used.has(key.replace(/^[a-z-]+::/, ''))
    const unused = entries.filter(({ key, area }) => area !== STOCK && !isUsed(key))
    print('Entries that nothing uses:', new Map(unused.map(({ key, area }) => [key, `${area}.json`])))
  }
  console.log(`${entries.length} entries, ${untranslated.size} missing`)
  return untranslated.size > 0
}

/** @param {string} title @param {Map<string, string>} places by text */
function print(title, places) {
  if (places.size === 0) return
  console.log(`\n${title}`)
  for (const [text, place] of places) console.log(`  ${place}  ${JSON.stringify(text)}`)
  console.log()
}

/** @param {string} file */
function read(file) {
  return readFileSync(join(ROOT, file), 'utf8')
}

/**
 * Replaces a file in one step, because other processes may be reading or writing it.
 * @param {string} file
 * @param {string} text
 */
function write(file, text) {
  const path = join(ROOT, file)
  writeFileSync(`${path}.${process.pid}`, text)
  renameSync(`${path}.${process.pid}`, path)
}
