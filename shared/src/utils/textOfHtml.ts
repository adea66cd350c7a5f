/** The text of a piece of HTML, for places that show text. What its entities stand for is text as well, not a tag. */
export const textOfHtml = (html: string): string =>
  new DOMParser().parseFromString(html, 'text/html').body.textContent

/** Decodes the entities of a text that has no tags. */
export const decodeEntities = (text: string): string => textOfHtml(text.replaceAll('<', '&lt;'))
