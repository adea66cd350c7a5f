const STATES: readonly [pseudo: RegExp, shown: string][] = [
  [/:hover/g, '.show-hover'],
  [/:active/g, '.show-pressed'],
  [/:focus-visible|:focus(?![-\w])/g, '.show-focus'],
]

/**
 * Lets the gallery show hovered, pressed and focused components side by side: copies every CSS rule with `:hover`,
 * `:active` or `:focus` to one for the class `show-hover`, `show-pressed` or `show-focus`.
 */
export function showForcedStates() {
  const twins = document.createElement('style')
  document.head.append(twins)
  const draw = () => {
    twins.textContent = [...document.styleSheets]
      .filter((sheet) => sheet.ownerNode !== twins)
      .flatMap((sheet) => [...sheet.cssRules])
      .filter((rule): rule is CSSStyleRule => rule instanceof CSSStyleRule)
      .flatMap((rule) => {
        const selector = STATES.reduce(
          (text, [pseudo, shown]) => text.replace(pseudo, shown),
          rule.selectorText,
        )
        if (selector === rule.selectorText || /:not\([^)]*:(hover|focus)/.test(rule.selectorText)) return []
        // `show-inner-…` on a component applies to the input inside it.
        const inner = selector.replace(
          /\.show-(\w+)/g,
          ':is(.show-$1, .show-inner-$1 :is(input, select, textarea))',
        )
        return [`${inner}{${rule.style.cssText}}`]
      })
      .join('\n')
  }
  draw()
  // The development server adds and replaces style sheets at any time.
  new MutationObserver((changes) => {
    if (changes.some(({ target }) => !twins.contains(target))) draw()
  }).observe(document.head, { childList: true, subtree: true, characterData: true })
}
