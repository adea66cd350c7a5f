import type { ReadingLine } from '@shared/components/readingLine'

const MAX_HEADING = 60

/**
 * Sets an employer's raw text for reading: a blank line starts a paragraph, a short line that ends with a colon is a
 * heading, and a line that begins with a dash or a dot is an item of a list. No character is changed.
 */
export function descriptionLines(text: string): ReadingLine[] {
  const lines: ReadingLine[] = []
  let apart = false
  for (const line of text.split(/\r?\n/)) {
    if (!line.trim()) {
      apart = true
      continue
    }
    lines.push({ ...readLine(line), apart })
    apart = false
  }
  return lines
}

function readLine(line: string): ReadingLine {
  const [, mark, item] = /^\s*([—–\-•·*])\s+(.*)$/.exec(line) ?? []
  if (mark && item) return { kind: 'item', mark, text: item }
  const isHeading = line.length < MAX_HEADING && /:\s*$/.test(line)
  return { kind: isHeading ? 'heading' : 'text', text: line }
}
