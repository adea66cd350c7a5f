/** A line of a `ReadingText`. Each page makes them out of the markup that its texts come in. */
export interface ReadingLine {
  kind: 'text' | 'heading' | 'item'
  text: string
  /** Shown in place of `text`: markup whose source has been escaped. */
  html?: string
  /** What an item begins with, if not with a dot. */
  mark?: string
  /** Starts a new paragraph. */
  apart?: boolean
}
