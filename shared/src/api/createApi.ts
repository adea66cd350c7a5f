import { setAuthHeaderProvider } from './config'
import { clearRetainedOperationIds } from './retainedOperations'

/** Sets the function that returns the `Authorization` header, and forgets operations of the previous session. */
export function createApi(getAuth: () => string): void {
  setAuthHeaderProvider(getAuth)
  clearRetainedOperationIds()
}
