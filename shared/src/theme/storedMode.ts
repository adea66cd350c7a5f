/*
 * Reads the saved theme choice and reduces it to light or dark, asking the operating system when
 * the choice is "system".
 */
import { quietly } from '@shared/utils/quietly'

export type ThemeMode = 'system' | 'light' | 'dark'

export const THEME_STORAGE_KEY = 'yvo-web-theme'

export function readStoredMode(): ThemeMode {
  const stored = quietly(() => localStorage.getItem(THEME_STORAGE_KEY))
  // Unknown text such as "purple" counts as "system", as does a missing entry.
  return stored === 'light' || stored === 'dark' ? stored : 'system'
}

/** The operating system's preference; undefined where media queries aren't supported. */
export function darkSchemeQuery(): MediaQueryList | undefined {
  try {
    return window.matchMedia('(prefers-color-scheme: dark)')
  } catch {
    return undefined
  }
}

export function resolveEffective(mode: ThemeMode): 'light' | 'dark' {
  if (mode !== 'system') return mode
  // Without media queries the result is light.
  return darkSchemeQuery()?.matches ? 'dark' : 'light'
}
