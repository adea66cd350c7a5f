/*
 * Paints a theme by writing CSS custom properties to the root element. The palette goes in first,
 * then its colours are read back through the computed style, and the remaining tokens are
 * calculated from what was read. Light or dark is judged by the page colour's brightness, and that
 * result steers the contrast corrections and the translucent fills.
 */
import {
  accessibleMutedColor,
  type ContrastDirection,
  DARK_GLASS_ALPHA,
  darkestLightSurface,
  hexToRgb,
  LIGHT_GLASS_ALPHA,
  lightestCardSurface,
  luminance,
  MIN_CONTRAST,
  rgbaVar,
} from './colors'
import { WEB_DARK_PALETTE, WEB_LIGHT_PALETTE } from './palettes'
import { readStoredMode, resolveEffective, type ThemeMode } from './storedMode'

/** Shades of green, red and amber, which are the same in every palette. */
const FIXED_TOKENS = {
  '--yvo-green-10': 'rgba(34,197,94,0.10)',
  '--yvo-green-12': 'rgba(34,197,94,0.12)',
  '--yvo-green-15': 'rgba(34,197,94,0.15)',
  '--yvo-green-25': 'rgba(34,197,94,0.25)',
  '--yvo-green-30': 'rgba(34,197,94,0.30)',
  '--yvo-green-60': 'rgba(34,197,94,0.60)',
  '--yvo-red-8': 'rgba(239,68,68,0.08)',
  '--yvo-red-10': 'rgba(239,68,68,0.10)',
  '--yvo-red-12': 'rgba(239,68,68,0.12)',
  '--yvo-red-15': 'rgba(239,68,68,0.15)',
  '--yvo-red-20': 'rgba(239,68,68,0.20)',
  '--yvo-red-30': 'rgba(239,68,68,0.30)',
  '--yvo-red-40': 'rgba(239,68,68,0.40)',
  '--yvo-amber-12': 'rgba(245,158,11,0.12)',
  '--yvo-amber-15': 'rgba(245,158,11,0.15)',
}

/** Sets the colours of a theme, and the tokens calculated from them, on the root element. */
export function applyTheme(mode: ThemeMode = readStoredMode()): void {
  const root = document.documentElement
  const set = (tokens: Readonly<Record<string, string>>) => {
    for (const [name, value] of Object.entries(tokens)) root.style.setProperty(name, value)
  }
  // Must come before the reads below, which would otherwise return the previous theme's colours.
  set(resolveEffective(mode) === 'dark' ? WEB_DARK_PALETTE : WEB_LIGHT_PALETTE)

  const computed = getComputedStyle(root)
  const read = (name: string) => computed.getPropertyValue(`--tg-theme-${name}`).trim()
  const page = read('bg-color') || '#ffffff'
  const accent = read('button-color') || '#6366f1'
  const [r, g, b] = hexToRgb(accent)
  // `#F0F9FF` gives about 0.97 and `#0B1220` about 0.07, so each palette falls clearly on its own
  // side of 0.5.
  const light = luminance(...hexToRgb(page)) > 0.5
  root.dataset.theme = light ? 'light' : 'dark'

  // Text is checked against the least favourable background. In the light palette that is the page
  // under the black fill, about `#e8f0f6`, which is darker than both the page and the white cards.
  const surfaces = [read('secondary-bg-color'), read('section-bg-color')].filter(Boolean)
  const reference = light
    ? darkestLightSurface(page, surfaces)
    : (lightestCardSurface(page, surfaces, DARK_GLASS_ALPHA) ?? page)
  // On dark themes text may only get lighter, even where black would contrast more.
  const direction: ContrastDirection = light ? 'auto' : 'lighten'
  const readable = (color: string) => accessibleMutedColor(color, reference, MIN_CONTRAST, direction)

  // Without a value here, the style sheet uses the palette's colour.
  const hint = readable(read('hint-color') || '#8e8e93')
  // `readable` returns undefined when the colour already has enough contrast; removing the
  // property then clears a value left by an earlier theme.
  if (hint) root.style.setProperty('--yvo-hint', hint)
  else root.style.removeProperty('--yvo-hint')

  // The palettes set no link colour, so the accent stands in unless the variable comes from
  // elsewhere.
  const link = read('link-color') || accent
  const tint = (alpha: number) => rgbaVar(r, g, b, alpha)
  // The accent 3,105,161 becomes 2,82,126.
  const darker = [r, g, b].map((channel) => Math.round(channel * 0.78)).join(',')
  // Mixes 70% accent with 30% of the green 34,197,94: 3,105,161 becomes 12,133,141.
  const greenish = [r * 0.7 + 10.2, g * 0.7 + 197 * 0.3, b * 0.7 + 28.2].map(Math.round).join(',')
  set({
    '--yvo-border': light ? 'rgba(0,0,0,0.08)' : 'rgba(255,255,255,0.14)',
    '--yvo-glass': light ? rgbaVar(0, 0, 0, LIGHT_GLASS_ALPHA) : rgbaVar(255, 255, 255, DARK_GLASS_ALPHA),
    '--yvo-input-bg': light ? 'var(--yvo-bg)' : 'rgba(255,255,255,0.06)',
    '--yvo-accent-ink': readable(link) ?? link,
    ...Object.fromEntries([8, 10, 15, 20, 40, 50, 60].map((n) => [`--yvo-accent-${n}`, tint(n / 100)])),
    '--yvo-accent-grad': `linear-gradient(135deg, ${accent} 0%, rgb(${darker}) 100%)`,
    '--yvo-shadow-cta': `0 8px 18px -8px ${tint(0.45)}, 0 2px 4px ${tint(0.25)}`,
    '--yvo-accent-green': `rgb(${greenish})`,
    '--yvo-green-text': light ? '#15803D' : '#34D399',
    ...FIXED_TOKENS,
  })
}
