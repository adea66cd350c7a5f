import type { RecommendedVacancy, VacancyMatch } from '@shared/api'

/** How well the user's resume matches a vacancy, and why. */
export interface MatchInfo {
  /** As the AI gave it. To display it, use `matchScorePercent`. */
  score: number
  reasoning: string
  /** Required skills that the resume has. Null when they aren't known; `MatchGaps` then shows nothing. */
  matched: readonly string[] | null
  missing: readonly string[] | null
  /** Can be set even when `missing` is null. */
  missingCount: number
}

/** Reads the answer of `api.getVacancyMatch`. */
export function normalizeMatch(match: VacancyMatch): MatchInfo {
  return {
    score: Number(match.score ?? 0),
    reasoning: match.reasoning ?? '',
    matched: match.matched_skills ?? null,
    missing: match.missing_skills ?? null,
    missingCount: Number(match.missing_count ?? 0),
  }
}

/** Reads the match that comes with a recommendation. */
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

/** What is known about the missing skills: nothing, their names, that there are none, or only their number. */
type GapsState = 'none' | 'list' | 'all-match' | 'count-only'

export function gapsState({ matched, missing, missingCount }: MatchInfo): GapsState {
  if (!matched) return 'none'
  if (missing?.length) return 'list'
  return missingCount > 0 ? 'count-only' : 'all-match'
}
