import type { WritingContent } from './sidecar/writingRecords'

/** A line of a text. Its inline markup is removed. */
export type WritingBlock =
  { type: 'heading'; level: number; text: string } | { type: 'list' | 'paragraph'; text: string }

export type ExportFormat = 'md' | 'txt'

export type WrittenText = Pick<WritingContent, 'title' | 'body_markdown'>

/** Removes links, images, bold, code and emphasis, and keeps their words. */
export function plainInline(text: string): string {
  return text
    .replace(/!?\[([^\]]*)\]\([^)\n]*\)/g, '$1')
    .replace(/\*\*([^*]+)\*\*|__([^_]+)__/g, (_, stars?: string, lines?: string) => stars ?? lines ?? '')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\*([^*\n]+)\*/g, '$1')
}

/** Each line that is not blank becomes one block. */
export function writingBlocks(markdown: string): WritingBlock[] {
  return unixLines(markdown)
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => {
      const [, signs, heading] = /^(#{1,6})\s+(.*)$/s.exec(line) ?? []
      if (signs) return { type: 'heading', level: signs.length, text: plainInline(heading ?? '') }
      const item = /^\s*(?:[-*+]|\d+[.)])\s+(.*)$/s.exec(line)?.[1]
      if (item !== undefined) return { type: 'list', text: plainInline(item) }
      return { type: 'paragraph', text: plainInline(line) }
    })
}

/**
 * The text of an exported file. The sidecar makes the text of a publication in the same way as "txt", and the two are
 * compared before it is sent.
 */
export function writingExport({ title, body_markdown: body }: WrittenText, format: ExportFormat): string {
  if (format === 'md') return `${title && `# ${title}\n\n`}${unixLines(body)}\n`
  const lines = writingBlocks(body).map(({ type, text }) => (type === 'list' ? `• ${text}` : text))
  return `${title && `${plainInline(title)}\n\n`}${lines.join('\n\n')}\n`
}

const unixLines = (text: string) => text.replace(/\r\n?/g, '\n')
