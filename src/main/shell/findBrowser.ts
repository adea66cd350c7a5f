import { findExecutable } from './findExecutable'

/** The browser that was chosen, else the first usable one on PATH; null where there is none. */
export function findBrowser(chosen: string | undefined): string | null {
  return chosen || findExecutable('chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome')
}
