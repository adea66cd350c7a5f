import type { Achievement, AchievementsOverview } from '@shared/api'

/** Percent of a target, never more than 100. */
export function progressPct(current: number, target: number): number {
  return target > 0 ? Math.min(100, Math.round((current / target) * 100)) : 0
}

/** The achievement that is the closest to being unlocked. */
export function nextAchievement({ groups }: AchievementsOverview): Achievement | undefined {
  const share = ({ current, target }: Achievement) => (target > 0 ? current / target : 0)
  return groups
    .flatMap(({ items }) => items)
    .filter(({ unlocked }) => !unlocked)
    .reduce<Achievement | undefined>(
      (best, item) => (best && share(best) >= share(item) ? best : item),
      undefined,
    )
}
