import type { Vacancy } from '@shared/api'

/** Some sources leave out the list of skills, or all items. */
export const readVacancies = <T extends Vacancy>(items: T[] | null | undefined): T[] =>
  (items ?? []).map((vacancy) => ({
    ...vacancy,
    tech_stack: (vacancy.tech_stack as string[] | null | undefined) ?? [],
  }))
