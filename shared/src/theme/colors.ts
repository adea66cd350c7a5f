/** Channels from 0 to 255, not rounded. */
export type Rgb = readonly [r: number, g: number, b: number]
export type ContrastDirection = 'auto' | 'lighten'

const WHITE: Rgb = [255, 255, 255]
const BLACK: Rgb = [0, 0, 0]

/** Opacity of the white fill on dark cards. */
export const DARK_GLASS_ALPHA = 0.09
/** Opacity of the black fill on light cards. */
export const LIGHT_GLASS_ALPHA = 0.035
/** The minimum for small text in WCAG 2. */
export const MIN_CONTRAST = 4.5
const CONTRAST_STEPS = 50

/** Three or six hexadecimal digits, after an optional "#". */
export function hexToRgb(text: string): Rgb {
  const digits = text.replace(/^#/, '')
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return [0, 2, 4].map((at) => parseInt(six.slice(at, at + 2), 16)) as unknown as Rgb
}

/** Returns undefined unless the text is a hexadecimal colour or `rgb(…)`. */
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

/** Returns the colour that results from `top` with an opacity of `alpha` over `under`. */
export function blendOver(top: Rgb, alpha: number, under: Rgb): Rgb {
  const mix = (i: 0 | 1 | 2) => under[i] + (top[i] - under[i]) * alpha
  return [mix(0), mix(1), mix(2)]
}

/** Approximate brightness from 0 to 1, to tell light themes from dark ones. */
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

/** Makes `fg` darker or lighter until it is readable on `bg`, and no further. */
export function ensureContrast(
  fg: Rgb,
  bg: Rgb,
  minRatio = MIN_CONTRAST,
  direction: ContrastDirection = 'auto',
): Rgb {
  if (contrastRatio(fg, bg) >= minRatio) return fg
  // Compares the possible contrasts, not the brightness: on a medium grey only black is readable.
  const darken = direction === 'auto' && contrastRatio(BLACK, bg) >= contrastRatio(WHITE, bg)
  const target = darken ? BLACK : WHITE
  for (let step = 1; step < CONTRAST_STEPS; step++) {
    const mixed = blendOver(target, step / CONTRAST_STEPS, fg)
    if (contrastRatio(mixed, bg) >= minRatio) return mixed
  }
  return target
}

/** Returns a readable variant of a muted colour, or undefined if none is needed or the colour can't be parsed. */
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

/** The background with the least contrast for text in the dark theme. */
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

/** The same for the light theme. */
export function darkestLightSurface(bg: string, surfaces: readonly string[]): string {
  const page = parseColor(bg)
  if (!page) return bg
  const grounds = groundsOf(page, surfaces, blendOver(BLACK, LIGHT_GLASS_ALPHA, page))
  return toHex(grounds.reduce((a, b) => (relativeLuminance(b) < relativeLuminance(a) ? b : a)))
}

function groundsOf(page: Rgb, surfaces: readonly string[], glass: Rgb): Rgb[] {
  return [page, ...surfaces.map(parseColor).filter((color) => color !== undefined), glass]
}
