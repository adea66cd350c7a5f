import { configureInterfaceTranslations, type InterfaceTranslations } from './interfaceLanguage'

/** The catalogue's parts; each is a chunk of its own, fetched when English is first needed. */
const parts = import.meta.glob<InterfaceTranslations>('../locales/en/part-*.json', { import: 'default' })

/** Loads all parts at once; one that fails fails the whole catalogue. */
export async function loadEnglishInterface(): Promise<InterfaceTranslations> {
  const loaded = await Promise.all(Object.values(parts).map((load) => load()))
  return Object.assign({}, ...loaded) as InterfaceTranslations
}

export function installEnglishInterface(): void {
  configureInterfaceTranslations(loadEnglishInterface)
}
