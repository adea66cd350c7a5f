import type { ReadingLine } from '@shared/components/readingLine'
import { renderRoastMarkdown } from '@shared/lib/renderRoastMarkdown'

const HEADING = /^<strong style="[^"]*">(.*)<\/strong>$/

/** Converts a review to lines for `ReadingText`. Bold and other marks never span several lines. */
export function reviewLines(text: string): ReadingLine[] {
  const lines: ReadingLine[] = []
  let apart = false
  for (const html of renderRoastMarkdown(text.trim()).split('<br>')) {
    const heading = HEADING.exec(html)?.[1]
    if (heading) lines.push({ kind: 'heading', text: '', html: heading })
    else if (html.trim()) lines.push({ kind: 'text', text: '', html, apart })
    apart = !html.trim()
  }
  return lines
}
