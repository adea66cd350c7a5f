/** Origin of the service for which this build was made, without a trailing slash. */
export const API_ORIGIN = import.meta.env.VITE_API_ORIGIN.replace(/\/$/, '')

/** The service's web site, as shown to users. */
export const SERVICE_SITE = new URL(API_ORIGIN).host

/** The page on which users confirm the code of a sign-in. */
export const CONFIRMATION_PAGE = `${SERVICE_SITE}/link`
