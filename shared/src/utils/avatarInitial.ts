const PRODUCT_INITIAL = 'Z'

/** The letter or digit that stands for a user without a picture. */
export function avatarInitial(name: string | null | undefined, fallback = PRODUCT_INITIAL): string {
  return /[\p{L}\p{N}]/u.exec(name ?? '')?.[0].toUpperCase() ?? fallback
}
