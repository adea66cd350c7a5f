/** A file of a form. Its content is of no use here. */
export interface SentFile {
  name: string
  bytes: number
}

/** Finds the file in a multipart form that was read as text. */
export function readFile(form: unknown): SentFile | null {
  if (typeof form !== 'string') return null
  const head = /filename="([^"]*)".*?\r\n\r\n/s.exec(form)
  if (!head) return null
  const content = form.slice(head.index + head[0].length, form.lastIndexOf('\r\n--'))
  // Bytes that are no text have become one sign each.
  return { name: head[1] ?? '', bytes: content.length }
}
