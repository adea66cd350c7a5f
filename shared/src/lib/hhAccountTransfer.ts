import { quietly } from '@shared/utils/quietly'

/**
 * The token for moving the data of a Telegram profile to this account. Session storage keeps it until the application
 * closes, so that a failed transfer can be tried again.
 */
const KEY = 'zv_hh_account_transfer_token'

export function storeHhAccountTransferToken(token: string): void {
  if (token) quietly(() => sessionStorage.setItem(KEY, token))
}

export const readHhAccountTransferToken = (): string => quietly(() => sessionStorage.getItem(KEY)) ?? ''

export function clearHhAccountTransferToken(): void {
  quietly(() => sessionStorage.removeItem(KEY))
}
