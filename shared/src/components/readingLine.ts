/** One line of a `ReadingText`. Each page converts its own kind of markup to these. */
export interface ReadingLine {
  kind: 'text' | 'heading' | 'item'
  text: string
  /** HTML to show instead of `text`. Escape everything in it that others wrote. */
  html?: string
  /** The bullet of an item; a dot by default. */
  mark?: string
  /** Starts a new paragraph. */
  apart?: boolean
}
