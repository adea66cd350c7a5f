/**
 * What the page in front of the user says in the interface language, and where its links lead inside the window.
 * @param {import('playwright-core').Page} page
 * @returns {Promise<{ texts: string[], links: string[] }>}
 */
export async function shownTexts(page) {
  return page.evaluate(() => {
    // A part that names a language of its own, such as "Русский" among the languages, is meant to stay in it.
    const { lang } = document.documentElement
    const own = [...document.querySelectorAll('body *')].filter(
      (element) => element.closest('[lang]')?.getAttribute('lang') === lang,
    )
    const texts = own.flatMap((element) => [
      ...[...element.childNodes].filter((node) => node instanceof Text).map((node) => node.data),
      ...['aria-label', 'title', 'placeholder'].map((name) => element.getAttribute(name) ?? ''),
    ])
    const links = [...document.querySelectorAll('a[href^="#/"]')].map(
      (link) => link.getAttribute('href') ?? '',
    )
    return { texts: texts.map((text) => text.replace(/\s+/g, ' ').trim()).filter(Boolean), links }
  })
}
