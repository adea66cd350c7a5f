import type { Person } from '../people'

/** What a user has decided in the swipe feed while one of their HH accounts was active. */
export interface SwipeMemory {
  /** Ids on HH of the vacancies that were liked or skipped; later searches leave them out. */
  decided: string[]
  /** All that were liked, the oldest first, also after the user has applied to them. */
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

/** For the active account. */
export function swipeOf({ swipes, hhAccounts: { active } }: Person): SwipeMemory {
  const account = active?.id ?? null
  const memory = swipes.get(account) ?? { decided: [], likes: [], lastLike: 0 }
  swipes.set(account, memory)
  return memory
}
