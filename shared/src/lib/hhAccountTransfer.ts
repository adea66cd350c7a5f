/**
 * The token that moves the data of a Telegram profile here. It waits in the window's session storage, so that a
 * transfer that failed can be tried again until the application closes.
 */
const KEY = 'zv_hh_account_transfer_token'

/** A window without storage has no token to offer. */
function withStorage<T>(work: (storage: Storage) => T): T | undefined {
  try {
    return work(sessionStorage)
  } catch {
    return undefined
  }
}

export function storeHhAccountTransferToken(token: string): void {
  if (token) withStorage((storage) => storage.setItem(KEY, token))
}

export const readHhAccountTransferToken = (): string => withStorage((storage) => storage.getItem(KEY)) ?? ''

export function clearHhAccountTransferToken(): void {
  withStorage((storage) => storage.removeItem(KEY))
}
