import { oneLine } from '@shared/utils/oneLine'

/**
 * The key under which the English catalogue holds a Russian text: white space folded to single spaces,
 * behind its context when one tells two meanings of the text apart.
 */
export function translationKey(source: string, context?: string): string {
  const text = oneLine(source)
  return context ? `${context}::${text}` : text
}
