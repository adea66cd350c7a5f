/*
 * Holds the current theme choice for the interface and repaints when that choice or the system's
 * preference changes.
 */
import { readonly, ref } from 'vue'
import { quietly } from '@shared/utils/quietly'
import { applyTheme } from './applyTheme'
import { darkSchemeQuery, readStoredMode, THEME_STORAGE_KEY, type ThemeMode } from './storedMode'

const mode = ref<ThemeMode>('system')
/**
 * Components can watch this but not write it; changes go through `setThemeMode`, which also stores
 * and applies them.
 */
export const themeMode = readonly(mode)

let stopFollowing: (() => void) | undefined

/** Applies the stored theme. While it is "system", it follows the operating system. */
export function initThemeMode(): void {
  mode.value = readStoredMode()
  applyTheme()
  // Drops the listener of an earlier call, so repeated calls leave one.
  stopFollowing?.()
  const query = darkSchemeQuery()
  const follow = () => {
    // Checked at each event, so following resumes once "system" is chosen again.
    if (mode.value === 'system') applyTheme('system')
  }
  query?.addEventListener('change', follow)
  stopFollowing = () => query?.removeEventListener('change', follow)
}

export function setThemeMode(value: ThemeMode): void {
  mode.value = value
  quietly(() => localStorage.setItem(THEME_STORAGE_KEY, value))
  applyTheme(value)
}
