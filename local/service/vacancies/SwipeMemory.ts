/** What a user has decided in the swipe feed. */
export interface SwipeMemory {
  /** Ids on HH of the vacancies that were liked or skipped; later searches leave them out. */
  decided: string[]
  /** Those that the user hasn't applied to yet, the oldest first. */
  likes: {
    id: number
    vacancy_id: string
    vacancy_title: string
    vacancy_url: string
    employer: string
    salary: string
    added_at: string
    status: string
  }[]
  lastLike: number
}

export const FRESH_SWIPE: SwipeMemory = { decided: [], likes: [], lastLike: 0 }
