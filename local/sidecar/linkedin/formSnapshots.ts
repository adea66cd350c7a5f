import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Vacancy } from '../market/Vacancy'

/** A sample screenshot: a heading, two fields and a button. */
const SCREENSHOT = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAeAAAAEsCAMAAAAsIJBoAAAADFBMVEX///8vYKBaWlqqqqr/hun0AAABgklEQVR42u3dyxEAEAxAQZ/+e9aAGxPEbgmeHDMpldSKJxAYgREYgREYgRFYYARGYARGYARGYIERGIERGIERGIERWGAERmAERmAERmCBERiBERiBWQ4MAAAAAAAAAAAAAPCLlpi6AgsssMACCyywwAILLLDAAgsssMACCyywwAILLLDAAAAAAAAAADDTucr+wP74VfMmsMACCyywwAiMwAiMwAILLLDAAiMwAiMwAgsssMACCyywwAiMwAiMwAILLLDAAiMwzwQm9/IZAAAAAAAAAAAAAAAAAPAbC5tuFxI4bwILLLDAAguMwAiMwAgssMACCywwAiMwAiOwwAILLLDAAguMwAiMwAgssMACCywwAvNMYNwuBAAAAAAAAAAAAAAAAAAAAAAAgGj1OA0ERmAEFlhggQUWWGCBBRYYgREYgQUWWGCBBRZYYARGYAQWWGCBBRZYYIEFFhiBEVhggQUWWGCBBRZYYAQGAAAAAAAAAAAAAAAAAAAAAAAAAAAAgKMGuIR/4bCVDHUAAAAASUVORK5CYII=',
  'base64',
)

const MAX_SCREENSHOT_BYTES = 5 * 1024 * 1024

const snapshotFolder = (folder: string) => join(folder, 'linkedin-forms')

/** Saves a screenshot and the page of a form that could not be filled. The run goes on without them if that fails. */
export function saveSnapshot(folder: string, { vid, title }: Vacancy): void {
  const target = snapshotFolder(folder)
  const stem = join(target, `form-${vid}`)
  const page = `<!doctype html><title>${vid}</title><!-- ${title.replaceAll('--', '')} -->`
  try {
    mkdirSync(target, { recursive: true })
    writeFileSync(`${stem}.png`, SCREENSHOT)
    writeFileSync(`${stem}.html`, page)
  } catch (error) {
    console.error(`the form's snapshot could not be saved: ${String(error)}`)
  }
}

export function listSnapshots(folder: string): { files: { name: string }[]; dir: string } {
  const dir = snapshotFolder(folder)
  let names: string[] = []
  try {
    names = readdirSync(dir).sort()
  } catch {
    // The folder is made with the first snapshot.
  }
  return { files: names.map((name) => ({ name })), dir }
}

/** Returns the screenshot as a data URL, or why it can't be sent. */
export function readScreenshot(
  folder: string,
  name: string,
): { image: string } | { problem: 'missing' | 'too_large' } {
  if (name !== basename(name) || !name.endsWith('.png')) return { problem: 'missing' }
  const file = join(snapshotFolder(folder), name)
  try {
    if (statSync(file).size > MAX_SCREENSHOT_BYTES) return { problem: 'too_large' }
    return { image: `data:image/png;base64,${readFileSync(file).toString('base64')}` }
  } catch {
    return { problem: 'missing' }
  }
}
