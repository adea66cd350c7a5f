import { computed, readonly, ref, shallowRef } from 'vue'
import { quietly } from '@shared/utils/quietly'
import { translationKey } from './translationKey'

export type InterfaceLanguage = 'ru' | 'en'
/** English texts by catalogue key. */
export type InterfaceTranslations = Readonly<Record<string, string>>
export type TextParams = Readonly<Record<string, string | number | null | undefined>>

export const INTERFACE_LANGUAGE_STORAGE_KEY = 'zelvora_interface_language'

const language = ref<InterfaceLanguage>('ru')
const startup = ref<'ready' | 'loading' | 'failed'>('ready')
const catalogue = shallowRef<InterfaceTranslations>()

export const interfaceLanguage = readonly(language)
/** Whether `InterfaceLanguageGate` shows the application or its own start screen. */
export const interfaceLanguageStartup = readonly(startup)
/** The locale of every number and date formatter of the interface. */
export const interfaceLocale = computed(() => (language.value === 'en' ? 'en-US' : 'ru-RU'))

let loadTranslations: (() => Promise<InterfaceTranslations>) | undefined
let pendingLoad: Promise<void> | undefined

// Late completions are told apart by these counters; nothing is ever cancelled.
/** Grows with every explicit choice and every invalidation: a settings read taken before may not switch. */
let revision = 0
/** Grows with every explicit choice: a start-up load that ends after it leaves the language alone. */
let choice = 0
/** Grows with every start-up: only the newest settles the start-up state. */
let startupGeneration = 0
let russianForSession = false

/**
 * Translates an interface text, written in Russian where it is used, and fills its placeholders `{p0}`, `{p1}` ….
 * It reads the current language, so call it while rendering, not while a table of labels is built.
 * Parameter values are inserted as they are: translate an inserted interface word with its own call.
 */
export function t(source: string, params?: TextParams, context?: string): string {
  const message = language.value === 'en' ? english(source, context) : source
  if (!params) return message
  return message.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? String(params[name] ?? '') : placeholder,
  )
}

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

/** Completes when `t` can answer in that language; fails when the catalogue cannot be loaded. */
export async function prepareInterfaceLanguage(value: InterfaceLanguage): Promise<void> {
  if (value !== 'en' || catalogue.value || !loadTranslations) return
  pendingLoad ??= loadTranslations()
    .then(installInterfaceTranslations)
    .finally(() => {
      pendingLoad = undefined
    })
  await pendingLoad
}

/** Starts the window in the language that was stored last. Never fails; the gate's "Retry" calls it again. */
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

/** The explicit choice of a language. It loads nothing: before English, wait for `prepareInterfaceLanguage`. */
export function setInterfaceLanguage(value: InterfaceLanguage): void {
  russianForSession = false
  choose(value)
  quietly(() => localStorage.setItem(INTERFACE_LANGUAGE_STORAGE_KEY, value))
}

/** Russian until the window closes; the stored language stays, so the next start tries English again. */
export function chooseRussianForSession(): void {
  russianForSession = true
  choose('ru')
}

/** Take it before a settings request and hand it to `hydrateInterfaceLanguage` with the answer. */
export function interfaceLanguageRevision(): number {
  return revision
}

/** From now on no settings read that is already under way can change the language. */
export function invalidateInterfaceLanguageRead(): void {
  revision++
}

/** Takes over the language of the user's server settings, unless something newer was decided since the read. */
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
