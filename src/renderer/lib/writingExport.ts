/*
 * Hands a written document to the user, as plain text in the clipboard or as a file. Both ways
 * take their text from writingExport, and the markup functions are exported again, so callers need
 * just this module.
 */
import { copyToClipboard } from '@shared/utils/copyToClipboard'
import { saveFile } from '@shared/utils/saveFile'
import { type ExportFormat, writingExport, type WrittenText } from './writingMarkup'

export * from './writingMarkup'

/** A name for the exported file that every file system accepts. */
export function writingFilename(title: string, format: ExportFormat): string {
  // The order matters: NFKC can produce a "/" from a full-width one, so it runs before the
  // replacement. A title such as " .. ." is trimmed to nothing and gets the fallback name.
  const name = title
    .normalize('NFKC')
    .replace(/\p{C}|[/\\:*?"<>|]/gu, '-')
    .replace(/^[.\s]+|[.\s]+$/g, '')
    .slice(0, 90)
    // The cut may go through an emoji.
    .replace(/[\uD800-\uDBFF]$/, '')
  return `${name || 'linkedin-draft'}.${format}`
}

export async function copyWriting(content: WrittenText): Promise<void> {
  // A result of false becomes an error, so a caller can't mistake a failed copy for a finished
  // one.
  if (!(await copyToClipboard(writingExport(content, 'txt')))) throw new Error('clipboard_unavailable')
}

export function downloadWriting(content: WrittenText, format: ExportFormat): void {
  const type = format === 'md' ? 'text/markdown' : 'text/plain'
  const file = new Blob([writingExport(content, format)], { type: `${type};charset=utf-8` })
  saveFile(file, writingFilename(content.title, format))
}
