/** Whether the user has asked the system for less motion. */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches

/** How the page scrolls to something that its user should see. */
export const scrollMotion = (): ScrollBehavior => (prefersReducedMotion() ? 'auto' : 'smooth')
