import { oneLine } from '@shared/utils/oneLine'

/**
 * Returns the key of a Russian text in the English catalogue: the text with single spaces, after its context if it has
 * one.
 */
export function translationKey(source: string, context?: string): string {
  const text = oneLine(source)
  return context ? `${context}::${text}` : text
}
