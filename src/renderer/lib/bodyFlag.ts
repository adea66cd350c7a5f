import { quietly } from '@shared/utils/quietly'

interface BodyFlag {
  /** A parameter of the page's address: "1" switches the flag on, "0" off. The choice is stored. */
  query: string
  storageKey: string
  className: string
  skip?: boolean
}

interface Environment {
  search?: string
  body?: HTMLElement
}

/** Returns true unless the flag was switched off, also when the storage can't be read. */
export function bodyFlagEnabled(storageKey: string): boolean {
  return quietly(() => localStorage.getItem(storageKey)) !== '0'
}

/** Sets or removes a class of the body according to a stored flag. */
export function initBodyFlag(
  { query, storageKey, className, skip = false }: BodyFlag,
  { search = location.search, body = document.body }: Environment = {},
): boolean {
  const value = new URLSearchParams(search).get(query)
  if (value === '0' || value === '1') quietly(() => localStorage.setItem(storageKey, value))
  const enabled = bodyFlagEnabled(storageKey) && !skip
  body.classList.toggle(className, enabled)
  return enabled
}
