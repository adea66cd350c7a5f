const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/**
 * Converts the light markup of a review to HTML, which may be inserted as it is: everything that the text contains is
 * escaped first. Besides headings, bold, italics and code nothing is markup; a line break becomes `<br>`.
 */
export function renderRoastMarkdown(text: string): string {
  return text
    .replace(/[&<>"']/g, (char) => ESCAPES[char] ?? char)
    .replace(/^### (.+)$/gm, '<strong style="font-size:15px">$1</strong>')
    .replace(/^## (.+)$/gm, '<strong style="font-size:16px">$1</strong>')
    .replace(/^# (.+)$/gm, '<strong style="font-size:17px">$1</strong>')
    .replace(/\*\*(.+?)\*\*/g, '<strong>$1</strong>')
    .replace(/(?<!\*)\*(?!\*)(.+?)(?<!\*)\*(?!\*)/g, '<em>$1</em>')
    .replace(/`(.+?)`/g, '<code>$1</code>')
    .replaceAll('\n', '<br>')
}
