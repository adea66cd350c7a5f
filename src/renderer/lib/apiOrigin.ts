/** The service that this build talks to, without a trailing slash. */
export const API_ORIGIN = import.meta.env.VITE_API_ORIGIN.replace(/\/$/, '')

/** The service's web site, as it is written for people … */
export const SERVICE_SITE = new URL(API_ORIGIN).host

/** … and its page where they confirm the code of a sign-in. */
export const CONFIRMATION_PAGE = `${SERVICE_SITE}/link`
