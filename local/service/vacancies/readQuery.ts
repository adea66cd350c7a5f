/** Whether a vacancy has the words that stand together in a query. A phrase stood in quotes. */
type Finds = (words: string, isPhrase: boolean) => boolean

const SPECIAL = ['OR', 'AND', 'NOT', ',', '(', ')']

/** Reads a query as HH understands it: with OR or a comma, AND, NOT, quotes, and brackets. */
export function readQuery(query: string): (finds: Finds) => boolean {
  const tokens = query.match(/"[^"]*"?|[(),]|[^\s"(),]+/g) ?? []
  return (finds) => {
    let at = 0
    const next = () => tokens[at] ?? ')'

    function any(): boolean {
      let found = all()
      while (['OR', ','].includes(next())) {
        at++
        found = all() || found
      }
      return found
    }

    function all(): boolean {
      let found = one()
      while (!['OR', ',', ')'].includes(next())) {
        if (next() === 'AND') at++
        else found = one() && found
      }
      return found
    }

    function one(): boolean {
      const token = next()
      if (token === ')') return false
      if (token.startsWith('"')) {
        at++
        const phrase = token.replaceAll('"', '').trim()
        return phrase !== '' && finds(phrase, true)
      }
      if (token === 'NOT') {
        at++
        return !one()
      }
      if (token === '(') {
        at++
        const found = any()
        at++
        return found
      }
      const words: string[] = []
      while (at < tokens.length && !SPECIAL.includes(next()) && !next().startsWith('"'))
        words.push(tokens[at++] ?? '')
      return words.length > 0 && finds(words.join(' '), false)
    }

    return any()
  }
}
