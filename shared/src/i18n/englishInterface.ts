import { configureInterfaceTranslations, type InterfaceTranslations } from './interfaceLanguage'

/** The parts of the catalogue. They are separate chunks, loaded when English is first needed. */
const parts = import.meta.glob<InterfaceTranslations>('../locales/en/part-*.json', { import: 'default' })

/** Loads all parts. Rejects if one of them fails. */
export async function loadEnglishInterface(): Promise<InterfaceTranslations> {
  const loaded = await Promise.all(Object.values(parts).map((load) => load()))
  return Object.assign({}, ...loaded) as InterfaceTranslations
}

export function installEnglishInterface(): void {
  configureInterfaceTranslations(loadEnglishInterface)
}
