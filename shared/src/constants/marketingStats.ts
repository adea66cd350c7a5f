/** The service's limits, for texts that mention them. */
export const MARKETING_STATS = {
  /** Applications from one HH account within `premiumRollingHours`. */
  premiumRollingLimit: 200,
  premiumRollingHours: 24,
  /** The largest number of vacancies for one run on the server. */
  applicationsPerSession: 100,
  maxHhAccounts: 5,
  /** Saved searches of one HH account. */
  maxRadars: 10,
} as const
