export const DEFAULT_TIMEOUT_MS = 30_000

/** Time limits of the slow endpoints, by path pattern. */
export const ENDPOINT_TIMEOUTS_MS = {
  '/resume/undo': 125_000,
  '/resume-history/restore': 125_000,
  '/interview/prep': 120_000,
  '/interview/feedback': 120_000,
  '/hh/login/identifier': 125_000,
  '/hh/login/password': 125_000,
  '/hh/login/otp': 125_000,
  '/hh/login/social/password': 125_000,
  '/hh/login/social/code': 125_000,
  '/vacancies': 105_000,
  '/vacancies/for-me': 120_000,
  '/vacancies/:id/match': 90_000,
  '/my-resume/hh-refresh': 120_000,
  '/settings/llm-provider/test': 90_000,
  '/resume-builder/runs': 120_000,
  '/resume-builder/runs/:id/turn': 120_000,
  '/resume-builder/runs/:id/suggest': 120_000,
  '/cover-letter-prompt/fixed': 125_000,
  '/linkedin-audit': 120_000,
  '/linkedin-writing/generate': 115_000,
  '/linkedin-content': 120_000,
  '/linkedin-import/extract': 125_000,
  '/rewrite/preview': 300_000,
  '/rewrite/preview/previous': 90_000,
  '/rewrite/apply': 300_000,
  '/resume-boost/now': 120_000,
  '/my-resume/upload': 90_000,
  '/roast': 300_000,
} as const

type EndpointClass = keyof typeof ENDPOINT_TIMEOUTS_MS

/** Returns the time limit of an endpoint, or undefined if the table doesn't contain it. */
export function timeoutFor(endpoint: EndpointClass): number
export function timeoutFor(endpoint: string): number | undefined
export function timeoutFor(endpoint: string): number | undefined {
  return Object.hasOwn(ENDPOINT_TIMEOUTS_MS, endpoint)
    ? ENDPOINT_TIMEOUTS_MS[endpoint as EndpointClass]
    : undefined
}
