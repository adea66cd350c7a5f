import { HH_SITE } from './siteNames'

/** A job board. */
export type PlatformKey = 'hh' | 'linkedin' | 'avito'

/** The boards' names, the same in every interface language. */
export const PLATFORM_LABEL: Readonly<Record<PlatformKey, string>> = {
  hh: HH_SITE,
  linkedin: 'LinkedIn',
  avito: 'Avito',
}
