import { setAuthHeaderProvider } from './config'
import { clearRetainedOperationIds } from './retainedOperations'

/** Installs the reader of the `Authorization` value; operations of the session before are forgotten. */
export function createApi(getAuth: () => string): void {
  setAuthHeaderProvider(getAuth)
  clearRetainedOperationIds()
}
