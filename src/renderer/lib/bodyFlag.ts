import { quietly } from '@shared/utils/quietly'

interface BodyFlag {
  /** A parameter of the page's address: "1" turns the flag on for good, "0" off. */
  query: string
  storageKey: string
  className: string
  skip?: boolean
}

interface Environment {
  search?: string
  body?: HTMLElement
}

/** On unless it was turned off; also on when the storage cannot be read. */
export function bodyFlagEnabled(storageKey: string): boolean {
  return quietly(() => localStorage.getItem(storageKey)) !== '0'
}

/** Puts a class on the body according to a switch that lasts. */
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
