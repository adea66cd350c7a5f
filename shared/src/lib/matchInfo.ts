import type { RecommendedVacancy, VacancyMatch } from '@shared/api'

/** How well the user's resume fits a vacancy, and why. */
export interface MatchInfo {
  /** 0 to 100 as a rule; show it as `matchScorePercent`. */
  score: number
  reasoning: string
  /** Skills of the resume that the vacancy asks for; null: not known, and then nothing is said of skills. */
  matched: readonly string[] | null
  missing: readonly string[] | null
  /** May be known without `missing`. */
  missingCount: number
}

/** From the answer to a vacancy's own match request. */
export function normalizeMatch(match: VacancyMatch): MatchInfo {
  return {
    score: Number(match.score ?? 0),
    reasoning: match.reasoning ?? '',
    matched: match.matched_skills ?? null,
    missing: match.missing_skills ?? null,
    missingCount: Number(match.missing_count ?? 0),
  }
}

/** From a recommendation, which brings its match along. */
export function normalizeForMe(item: RecommendedVacancy): MatchInfo {
  return normalizeMatch({
    score: item.recommendation_score,
    reasoning: item.recommendation_reasoning,
    matched_skills: item.recommendation_matched_skills,
    missing_skills: item.recommendation_missing_skills,
    missing_count: item.recommendation_missing_count,
  })
}

export function matchScorePercent(score: unknown): number {
  return typeof score === 'number' && Number.isFinite(score)
    ? Math.min(100, Math.max(0, Math.round(score)))
    : 0
}

/** What can be said of the missing skills: nothing, which they are, that there are none, or only how many. */
export type GapsState = 'none' | 'list' | 'all-match' | 'count-only'

export function gapsState({ matched, missing, missingCount }: MatchInfo): GapsState {
  if (!matched) return 'none'
  if (missing?.length) return 'list'
  return missingCount > 0 ? 'count-only' : 'all-match'
}
