import { quietly } from '@shared/utils/quietly'

/**
 * The token that moves the data of a Telegram profile here. It waits in the window's session storage, so that a
 * transfer that failed can be tried again until the application closes.
 */
const KEY = 'zv_hh_account_transfer_token'

export function storeHhAccountTransferToken(token: string): void {
  if (token) quietly(() => sessionStorage.setItem(KEY, token))
}

export const readHhAccountTransferToken = (): string => quietly(() => sessionStorage.getItem(KEY)) ?? ''

export function clearHhAccountTransferToken(): void {
  quietly(() => sessionStorage.removeItem(KEY))
}
