/** Pages for signing in and linking accounts: the introduction doesn't open over them. */
export const DEFAULT_SERVICE_PATHS: readonly string[] = ['/login', '/link-telegram']

/** Whether a path is one of these pages or below one. */
export function isServicePath(path: string, servicePaths = DEFAULT_SERVICE_PATHS): boolean {
  return servicePaths.some((entry) => path === entry || path.startsWith(`${entry}/`))
}
