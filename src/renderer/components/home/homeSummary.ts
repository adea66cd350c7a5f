/*
 * Turns one nullable health answer into a state per board, a next step and an overall verdict. The
 * next step is built on the board states, and both it and the verdict read the browser's state
 * through the same fallback. Nothing is cached here, so callers ask again after each new answer.
 */
import { isSessionExpired } from '@/lib/boardSessions'
import type { PlatformKey, SidecarHealth } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'

/** Derives from the sidecar's health answer which boards are connected, what the next step is, and what is wrong. */

type Health = SidecarHealth | null

export const PLATFORMS = ['hh', 'linkedin', 'avito'] as const

export type BoardState = 'unknown' | 'none' | 'connected' | 'expired'

export function boardState(health: Health, platform: PlatformKey): BoardState {
  if (!health) return 'unknown'
  if (health[`${platform}_session`] !== 'saved') return 'none'
  return isSessionExpired(platform) ? 'expired' : 'connected'
}

/** "installed", "installing", or another word while the browser is missing. */
export const chromiumOf = (health: Health): string => health?.chromium || 'installed'

export type NextStep = 'unknown' | 'connect' | 'install-browser' | 'run'

export function heroCta(health: Health): NextStep {
  if (!health) return 'unknown'
  // An expired board still counts as connected here: with hh expired and the other two at 'none',
  // the result is 'run' if the browser is installed.
  if (PLATFORMS.every((platform) => boardState(health, platform) === 'none')) return 'connect'
  return chromiumOf(health) === 'installed' ? 'run' : 'install-browser'
}

export function appHealth(health: Health): { tone: 'good' | 'bad'; label: string; title: string } {
  // A null answer is already bad here, while `heroCta` calls it 'unknown'.
  if (!health?.ok) {
    return {
      tone: 'bad',
      label: t('Приложение недоступно'),
      title: t('Приложение недоступно — попробуй перезапустить его'),
    }
  }
  if (chromiumOf(health) !== 'installed') {
    return {
      tone: 'bad',
      label: t('Браузер не установлен'),
      title: t('Браузер для откликов не установлен'),
    }
  }
  return { tone: 'good', label: t('Приложение готово'), title: t('Приложение готово') }
}
