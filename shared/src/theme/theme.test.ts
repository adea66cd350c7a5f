/*
 * Checks the theme code from the stored choice through to the tokens on the root element. A fake
 * `matchMedia` plays the operating system: `switchSystem` changes its answer and then calls the
 * registered listeners, as a real change event would. The last test calls the colour functions
 * directly.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  accessibleMutedColor,
  contrastRatio,
  ensureContrast,
  initThemeMode,
  parseColor,
  type Rgb,
  setThemeMode,
} from '.'
import ThemeToggle from './ThemeToggle.vue'

const root = document.documentElement
/**
 * Reads the inline style only, so a token that was removed or never set comes back as an empty
 * string.
 */
const token = (name: string) => root.style.getPropertyValue(`--yvo-${name}`)
let systemIsDark = false
/**
 * A set, so its size shows how many listeners are still registered.
 */
let listeners = new Set<() => void>()

function switchSystem(dark: boolean) {
  systemIsDark = dark
  for (const listener of listeners) listener()
}

beforeEach(() => {
  localStorage.clear()
  systemIsDark = false
  listeners = new Set()
  vi.stubGlobal('matchMedia', () => ({
    // A getter, so a query object obtained earlier also reports the current value.
    get matches() {
      return systemIsDark
    },
    addEventListener: (_type: string, listener: () => void) => listeners.add(listener),
    removeEventListener: (_type: string, listener: () => void) => listeners.delete(listener),
  }))
})
afterEach(() => vi.unstubAllGlobals())

it.each([
  [
    'light' as const,
    {
      hint: '',
      'accent-ink': '#0369A1',
      'accent-8': 'rgba(3,105,161,0.08)',
      'accent-green': 'rgb(12,133,141)',
      glass: 'rgba(0,0,0,0.035)',
    },
    'rgb(2,82,126) 100%)',
  ],
  [
    'dark' as const,
    {
      hint: '',
      'accent-ink': '#38BDF8',
      'accent-green': 'rgb(49,191,202)',
      'shadow-cta': '0 8px 18px -8px rgba(56,189,248,0.45), 0 2px 4px rgba(56,189,248,0.25)',
      'input-bg': 'rgba(255,255,255,0.06)',
    },
    'rgb(44,147,193) 100%)',
  ],
])('derives the %s tokens from the palette', (mode, tokens, gradientEnd) => {
  // `hint` is expected to be empty because both palettes' hint colours are readable already, and
  // the property is then removed.
  setThemeMode(mode)
  expect(root.dataset.theme).toBe(mode)
  expect(Object.fromEntries(Object.keys(tokens).map((name) => [name, token(name)]))).toEqual(tokens)
  expect(token('accent-grad')).toContain(gradientEnd)
})

it('follows the system until a theme is chosen', async () => {
  // An unknown stored value must act like "system".
  localStorage.setItem('yvo-web-theme', 'purple')
  systemIsDark = true
  initThemeMode()
  // The second call must replace the first listener, not add another.
  initThemeMode()
  expect(listeners.size).toBe(1)
  expect(root.dataset.theme).toBe('dark')
  switchSystem(false)
  expect(root.dataset.theme).toBe('light')

  const toggle = mount(ThemeToggle)
  const pressed = () => toggle.get('[aria-pressed="true"]').attributes('aria-label')
  expect(pressed()).toBe('Системная тема')
  await toggle.get('[aria-label="Тёмная тема"]').trigger('click')
  expect(pressed()).toBe('Тёмная тема')
  // The system ends up light, so a page that is still dark proves that the choice holds.
  switchSystem(true)
  switchSystem(false)
  expect(root.dataset.theme).toBe('dark')
  expect(localStorage.getItem('yvo-web-theme')).toBe('dark')
})

it('makes muted text just readable, and leaves readable text alone', () => {
  const page = '#0b1220'
  const ground = parseColor(page) as Rgb
  const mended = parseColor(accessibleMutedColor('#5a6675', page, 4.5, 'lighten') ?? '') as Rgb
  // Slightly below 4.5, because rounding the channels to hexadecimal can cost a little contrast.
  // The upper bound shows that lightening stops early.
  expect(contrastRatio(mended, ground)).toBeGreaterThanOrEqual(4.45)
  expect(contrastRatio(mended, ground)).toBeLessThan(4.8)
  // Undefined has two causes here: this colour is readable already, while "teal" can't be parsed.
  expect(accessibleMutedColor('#8b98a8', page)).toBeUndefined()
  expect(accessibleMutedColor('teal', page)).toBeUndefined()
  // On a medium grey only black is readable.
  expect(ensureContrast([120, 120, 120], [119, 119, 119])[0]).toBeLessThan(5)
  // White reaches only about 4.48 on this grey, yet it is returned as the best that lightening can
  // do.
  expect(ensureContrast([120, 120, 120], [119, 119, 119], 4.5, 'lighten')).toEqual([255, 255, 255])
})
