const STATES: readonly [pseudo: RegExp, shown: string][] = [
  [/:hover/g, '.show-hover'],
  [/:active/g, '.show-pressed'],
  [/:focus-visible|:focus(?![-\w])/g, '.show-focus'],
]

/**
 * A picture cannot hover. Every rule for a state of the pointer or the keyboard gets a twin for a class, so that
 * the gallery shows the state with the component's own styles.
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
        // `show-inner-…` on a component forces the state of the control inside it.
        const inner = selector.replace(
          /\.show-(\w+)/g,
          ':is(.show-$1, .show-inner-$1 :is(input, select, textarea))',
        )
        return [`${inner}{${rule.style.cssText}}`]
      })
      .join('\n')
  }
  draw()
  // The development server adds style sheets as it loads and reloads them.
  new MutationObserver((changes) => {
    if (changes.some(({ target }) => !twins.contains(target))) draw()
  }).observe(document.head, { childList: true, subtree: true, characterData: true })
}
