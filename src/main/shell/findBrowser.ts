import { findExecutable } from './findExecutable'

/** Returns the chosen browser, otherwise the first one on PATH, or null if there is none. */
export function findBrowser(chosen: string | undefined): string | null {
  return chosen || findExecutable('chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome')
}
