/** The service's limits, as its texts state them. */
export const MARKETING_STATS = {
  /** The most applications sent from one HH account within the rolling window, … */
  premiumRollingLimit: 200,
  /** … and that window's length. */
  premiumRollingHours: 24,
  /** The most vacancies that one server-side run may be set to target. */
  applicationsPerSession: 100,
  maxHhAccounts: 5,
} as const
