/** Trims a text and reduces all white space in it to single spaces. */
export const oneLine = (text: string) => text.trim().replace(/\s+/g, ' ')
