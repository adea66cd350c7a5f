import { computed, readonly, ref, shallowRef } from 'vue'
import { quietly } from '@shared/utils/quietly'
import { translationKey } from './translationKey'

export type InterfaceLanguage = 'ru' | 'en'
/** English texts by key; see `translationKey`. */
export type InterfaceTranslations = Readonly<Record<string, string>>
type TextParams = Readonly<Record<string, string | number | null | undefined>>

export const INTERFACE_LANGUAGE_STORAGE_KEY = 'zelvora_interface_language'

const language = ref<InterfaceLanguage>('ru')
const startup = ref<'ready' | 'loading' | 'failed'>('ready')
const catalogue = shallowRef<InterfaceTranslations>()

export const interfaceLanguage = readonly(language)
/** Decides whether `InterfaceLanguageGate` shows the application or its own start screen. */
export const interfaceLanguageStartup = readonly(startup)
/** The locale of every number and date formatter of the interface. */
export const interfaceLocale = computed(() => (language.value === 'en' ? 'en-US' : 'ru-RU'))

let loadTranslations: (() => Promise<InterfaceTranslations>) | undefined
let pendingLoad: Promise<void> | undefined

// Nothing is cancelled here: each request compares these counters and ignores its result if they have changed.
/** Goes up with every choice and invalidation. Settings that were requested earlier don't switch the language. */
let revision = 0
/** Goes up with every choice. A load that began at start-up then doesn't switch the language. */
let choice = 0
/** Goes up with every start-up. Only the latest one sets `startup`. */
let startupGeneration = 0
let russianForSession = false

/**
 * Translates an interface text from Russian and fills in its placeholders `{p0}`, `{p1}` and so on.
 * Call it while rendering, so that the text follows the language. In tables of texts use `labelled` or `Words`.
 * Translate inserted words with a call of their own. Numbers are written as by `numberText`: pass what only looks like
 * one, such as an id, as a text.
 */
export function t(source: string, params?: TextParams, context?: string): string {
  const message = language.value === 'en' ? english(source, context) : source
  if (!params) return message
  return message.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? paramText(params[name]) : placeholder,
  )
}

const paramText = (value: TextParams[string]): string =>
  typeof value === 'number' ? value.toLocaleString(interfaceLocale.value) : (value ?? '')

function english(source: string, context?: string): string {
  const entries = catalogue.value
  const key = translationKey(source, context)
  if (!entries || !Object.hasOwn(entries, key)) return source
  const leading = source.slice(0, source.length - source.trimStart().length)
  const trailing = source.slice(source.trimEnd().length)
  return leading + entries[key] + trailing
}

export function configureInterfaceTranslations(loader: () => Promise<InterfaceTranslations>): void {
  loadTranslations = loader
}

export function installInterfaceTranslations(translations: InterfaceTranslations): void {
  catalogue.value = translations
}

/** Resolves when the texts of a language have loaded; rejects if that fails. */
export async function prepareInterfaceLanguage(value: InterfaceLanguage): Promise<void> {
  if (value !== 'en' || catalogue.value || !loadTranslations) return
  pendingLoad ??= loadTranslations()
    .then(installInterfaceTranslations)
    .finally(() => {
      pendingLoad = undefined
    })
  await pendingLoad
}

/** Sets the stored language when the window starts, and when the user clicks "Retry". Never rejects. */
export async function initInterfaceLanguage(): Promise<void> {
  const stored = quietly(() => localStorage.getItem(INTERFACE_LANGUAGE_STORAGE_KEY))
  const generation = ++startupGeneration
  const choiceAtStart = choice
  apply('ru')
  startup.value = stored === 'en' ? 'loading' : 'ready'
  if (stored !== 'en') return
  try {
    await prepareInterfaceLanguage('en')
  } catch {
    if (generation === startupGeneration && startup.value === 'loading') startup.value = 'failed'
    return
  }
  if (generation !== startupGeneration) return
  if (choice === choiceAtStart) apply('en')
  startup.value = 'ready'
}

/** Sets the language that the user has chosen. Await `prepareInterfaceLanguage` first. */
export function setInterfaceLanguage(value: InterfaceLanguage): void {
  russianForSession = false
  choose(value)
  quietly(() => localStorage.setItem(INTERFACE_LANGUAGE_STORAGE_KEY, value))
}

/** Uses Russian until the window closes. The stored language stays, so the next start tries English again. */
export function chooseRussianForSession(): void {
  russianForSession = true
  choose('ru')
}

/** Call it before a settings request, and pass the result to `hydrateInterfaceLanguage`. */
export function interfaceLanguageRevision(): number {
  return revision
}

/** Keeps settings that have already been requested from changing the language. */
export function invalidateInterfaceLanguageRead(): void {
  revision++
}

/** Switches to the language of the user's settings, unless the user has chosen one since the request. */
export async function hydrateInterfaceLanguage(value: unknown, readRevision: number): Promise<void> {
  if ((value !== 'ru' && value !== 'en') || russianForSession) return
  await prepareInterfaceLanguage(value)
  if (revision === readRevision) setInterfaceLanguage(value)
}

function choose(value: InterfaceLanguage): void {
  revision++
  choice++
  apply(value)
  startup.value = 'ready'
}

function apply(value: InterfaceLanguage): void {
  language.value = value
  document.documentElement.lang = value
}
