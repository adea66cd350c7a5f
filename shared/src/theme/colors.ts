/** Channels from 0 to 255; they stay unrounded until they become text again. */
export type Rgb = readonly [r: number, g: number, b: number]
export type ContrastDirection = 'auto' | 'lighten'

const WHITE: Rgb = [255, 255, 255]
const BLACK: Rgb = [0, 0, 0]

/** Alpha of the white glass on the cards of the dark theme. */
export const DARK_GLASS_ALPHA = 0.09
/** Alpha of the black glass of the light theme. */
export const LIGHT_GLASS_ALPHA = 0.035
/** What WCAG 2 asks of small text. */
export const MIN_CONTRAST = 4.5
const CONTRAST_STEPS = 50

/** Three or six hexadecimal digits, after an optional "#". */
export function hexToRgb(text: string): Rgb {
  const digits = text.replace(/^#/, '')
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return [0, 2, 4].map((at) => parseInt(six.slice(at, at + 2), 16)) as unknown as Rgb
}

/** Nothing when the text is neither a hexadecimal colour nor `rgb(…)`. */
export function parseColor(text: string): Rgb | undefined {
  if (/^#([\da-f]{3}|[\da-f]{6})$/i.test(text)) return hexToRgb(text)
  const [, r, g, b] = /^rgb\((\d+)[ ,]+(\d+)[ ,]+(\d+)\)$/.exec(text) ?? []
  return r && g && b ? [Number(r), Number(g), Number(b)] : undefined
}

export function toHex(color: Rgb): string {
  const channel = (value: number) => Math.min(255, Math.max(0, Math.round(value)))
  return `#${color.map((value) => channel(value).toString(16).padStart(2, '0')).join('')}`
}

export function rgbaVar(r: number, g: number, b: number, a: number): string {
  return `rgba(${r},${g},${b},${a})`
}

/** The opaque result of `top` with that opacity over `under`. */
export function blendOver(top: Rgb, alpha: number, under: Rgb): Rgb {
  const mix = (i: 0 | 1 | 2) => under[i] + (top[i] - under[i]) * alpha
  return [mix(0), mix(1), mix(2)]
}

/** A rough brightness from 0 to 1: it decides whether a theme is light or dark. */
export function luminance(r: number, g: number, b: number): number {
  return (0.299 * r + 0.587 * g + 0.114 * b) / 255
}

/** The relative luminance of WCAG 2. */
export function relativeLuminance(color: Rgb): number {
  const [r, g, b] = color.map((value) => {
    const share = value / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as unknown as Rgb
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** The contrast ratio of WCAG 2, from 1 to 21. */
export function contrastRatio(a: Rgb, b: Rgb): number {
  const [darker, lighter] = [relativeLuminance(a), relativeLuminance(b)].sort((x, y) => x - y) as [
    number,
    number,
  ]
  return (lighter + 0.05) / (darker + 0.05)
}

/** Shifts `fg` just as far as it must to be readable on `bg`; pure black or white is the best it can do. */
export function ensureContrast(
  fg: Rgb,
  bg: Rgb,
  minRatio = MIN_CONTRAST,
  direction: ContrastDirection = 'auto',
): Rgb {
  if (contrastRatio(fg, bg) >= minRatio) return fg
  // By the contrast that can be reached, not by how bright bg looks: on a mid grey only black is readable.
  const darken = direction === 'auto' && contrastRatio(BLACK, bg) >= contrastRatio(WHITE, bg)
  const target = darken ? BLACK : WHITE
  for (let step = 1; step < CONTRAST_STEPS; step++) {
    const mixed = blendOver(target, step / CONTRAST_STEPS, fg)
    if (contrastRatio(mixed, bg) >= minRatio) return mixed
  }
  return target
}

/** The readable form of a muted colour, or nothing when it is readable as it is (or no colour we know). */
export function accessibleMutedColor(
  hint: string,
  bg: string,
  minRatio = MIN_CONTRAST,
  direction: ContrastDirection = 'auto',
): string | undefined {
  const color = parseColor(hint)
  const ground = parseColor(bg)
  if (!color || !ground || contrastRatio(color, ground) >= minRatio) return undefined
  return toHex(ensureContrast(color, ground, minRatio, direction))
}

/** Of all that text can lie on in the dark theme, what leaves it the least contrast. */
export function lightestCardSurface(
  bg: string,
  surfaces: readonly string[],
  glassAlpha: number,
): string | undefined {
  const page = parseColor(bg)
  if (!page) return undefined
  const grounds = groundsOf(page, surfaces, blendOver(WHITE, glassAlpha, page))
  return toHex(grounds.reduce((a, b) => (relativeLuminance(b) > relativeLuminance(a) ? b : a)))
}

/** The same for the light theme, where the darkest ground is the hardest. */
export function darkestLightSurface(bg: string, surfaces: readonly string[]): string {
  const page = parseColor(bg)
  if (!page) return bg
  const grounds = groundsOf(page, surfaces, blendOver(BLACK, LIGHT_GLASS_ALPHA, page))
  return toHex(grounds.reduce((a, b) => (relativeLuminance(b) < relativeLuminance(a) ? b : a)))
}

function groundsOf(page: Rgb, surfaces: readonly string[], glass: Rgb): Rgb[] {
  return [page, ...surfaces.map(parseColor).filter((color) => color !== undefined), glass]
}
