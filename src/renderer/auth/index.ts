export { checkTokenAge, looksExpired } from './tokenAge'
export { AUTH_REQUIRED_EVENT, getAuthenticatedAccountId, getAuthHeader, isAuthenticated } from './authState'
export { handleUnauthorized, restoreAuthOnStartup, syncSidecarAuth } from './sidecarAuth'
export { initAuth, logout, setSignOutReset, setToken } from './signIn'
