import { interfaceLanguage } from '@shared/i18n'

/** A number read from a text, with a function that writes other numbers in the same format. */
export interface StatValue {
  num: number
  format: (n: number) => string
}

/** Digits in groups of three, or plain digits; the mark that starts the decimals; the decimals. */
const FIGURES = {
  ru: /(\d{1,3}(?:[ \u00A0\u202F]\d{3})+|\d+)(?:([.,])(\d+))?/,
  en: /(\d{1,3}(?:,\d{3})+|\d+)(?:(\.)(\d+))?/,
}

/** Reads the first number in a text like "~12 480 ₽". A minus sign counts as text before the number. */
export function parseStatValue(value: string | number | null | undefined): StatValue | undefined {
  if (typeof value === 'number')
    return Number.isFinite(value) ? { num: value, format: (n) => String(Math.round(n)) } : undefined

  const text = value ?? ''
  const match = FIGURES[interfaceLanguage.value].exec(text)
  if (!match) return undefined
  const [figure, digits = '', point = '', decimals = ''] = match
  const prefix = text.slice(0, match.index)
  const suffix = text.slice(match.index + figure.length)
  const group = /\D/.exec(digits)?.[0]
  const num = Number(`${digits.replace(/\D/g, '')}.${decimals}`)
  if (!Number.isFinite(num)) return undefined

  const format = (n: number) => {
    const [whole = '', fraction] = n.toFixed(decimals.length).split('.')
    const grouped = group ? whole.replace(/\B(?=(\d{3})+$)/g, group) : whole
    return prefix + grouped + (fraction ? point + fraction : '') + suffix
  }
  return { num, format }
}

interface AnimateValueOptions {
  from: number
  to: number
  /** Milliseconds. */
  duration: number
  onUpdate: (value: number) => void
  onComplete?: () => void
  /** Maps the elapsed time to the progress of the value, both from 0 to 1. */
  easing?: (progress: number) => number
}

interface AnimationClock {
  /** Calls back before the next repaint. */
  nextFrame: (callback: () => void) => void
  /** Milliseconds. */
  now: () => number
}

const windowClock: AnimationClock = {
  nextFrame: (callback) => requestAnimationFrame(callback),
  now: () => performance.now(),
}

/** Fast at first, then slower and slower. */
export const easeOutCubic = (progress: number): number => 1 - (1 - progress) ** 3

/** Animates a number. The first `onUpdate` comes immediately. Returns a function that cancels the animation. */
export function animateValue(
  { from, to, duration, onUpdate, onComplete, easing = easeOutCubic }: AnimateValueOptions,
  clock: AnimationClock = windowClock,
): () => void {
  let cancelled = false
  const start = clock.now()
  const tick = () => {
    if (cancelled) return
    const progress = Math.min(1, (clock.now() - start) / duration)
    onUpdate(from + (to - from) * easing(progress))
    if (progress < 1) clock.nextFrame(tick)
    else onComplete?.()
  }
  tick()
  return () => {
    cancelled = true
  }
}
