import type { Activity } from './HhAccounts'

const MAX_EMPLOYERS = 5

/** Adds applications to these employers, and returns those with the most. */
export function countEmployers(known: Activity['employers'], employers: string[]): Activity['employers'] {
  const counts = new Map(known.map(({ name, count }) => [name, count]))
  for (const name of employers) counts.set(name, (counts.get(name) ?? 0) + 1)
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count)
    .slice(0, MAX_EMPLOYERS)
}
