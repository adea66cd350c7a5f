import type { TokenOwnerValidator } from './tokenOwner'
import type { TokenStore } from './TokenStore'

const UNCONFIRMED_TOKEN = 'Не удалось подтвердить токен авторизации'

/**
 * Stores the sign-in token once the server has confirmed which account it belongs to, and remembers that account.
 * If several changes overlap, only the last one succeeds; the others throw `auth_session_changed`.
 */
export class VerifiedAccountOwner {
  private verified: { token: string; owner: string } | null = null
  private mutations = 0

  constructor(
    private readonly validate: TokenOwnerValidator,
    private readonly store: Pick<TokenStore, 'get' | 'set' | 'clear'>,
  ) {}

  /** If `expectedToken` is given, throws unless it equals the stored token (null: unless no token is stored). */
  async setToken(jwt: unknown, expectedToken?: string | null): Promise<void> {
    if (typeof jwt !== 'string' || jwt === '') throw new Error('Недопустимый токен авторизации')
    const mutation = ++this.mutations
    const requireCurrent = () => {
      if (mutation !== this.mutations) throw new Error('auth_session_changed')
    }
    const requireExpected = async () => {
      const isExpected = expectedToken === undefined || (await this.store.get()) === expectedToken
      if (!isExpected) throw new Error('auth_session_changed')
      requireCurrent()
    }

    await requireExpected()
    const owner = await this.validate(jwt)
    requireCurrent()
    await requireExpected()
    if (owner === null) throw new Error(UNCONFIRMED_TOKEN)
    await this.store.set(jwt, requireCurrent)
    requireCurrent()
    this.verified = { token: jwt, owner }
  }

  async clearToken(): Promise<void> {
    this.mutations++
    this.verified = null
    await this.store.clear()
  }

  /** Returns the account id of the stored token, or null if there is no token or the server doesn't confirm it. */
  async owner(): Promise<string | null> {
    const mutation = this.mutations
    const token = await this.store.get()
    if (mutation !== this.mutations) return null
    if (token === null) {
      this.verified = null
      return null
    }
    if (this.verified?.token === token) return this.verified.owner

    const owner = await this.validate(token)
    const isCurrent = (await this.store.get()) === token && mutation === this.mutations
    if (owner === null || !isCurrent) return null
    this.verified = { token, owner }
    return owner
  }

  /**
   * Like `owner`, but throws if there is a token whose account is not confirmed. Null therefore always means
   * "signed out".
   */
  async confirmedOwner(): Promise<string | null> {
    const owner = await this.owner()
    if (owner === null && (await this.store.get()) !== null) throw new Error(UNCONFIRMED_TOKEN)
    return owner
  }
}
