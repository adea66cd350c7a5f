/** Pages that somebody is sent to for one step of a sign-in: no introduction may stand in their way. */
export const DEFAULT_SERVICE_PATHS: readonly string[] = ['/login', '/link-telegram']

/** Whether a path is one of these pages, or lies below one. */
export function isServicePath(path: string, servicePaths = DEFAULT_SERVICE_PATHS): boolean {
  return servicePaths.some((entry) => path === entry || path.startsWith(`${entry}/`))
}
