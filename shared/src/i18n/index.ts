export * from './englishInterface'
export * from './interfaceLanguage'
export { translationKey } from './translationKey'
