/** A text without the blanks that nobody means: none at its ends, one between words. */
export const oneLine = (text: string) => text.trim().replace(/\s+/g, ' ')
