/*
 * Turns a comma-separated list of area codes into text for the user. A code is looked up among the
 * countries, then among the curated cities, then in the stored labels; one that is still unnamed
 * is shown by its code.
 */
import { t } from '@shared/i18n'
import { csvToSet } from '@shared/utils/commaList'
import { readAreaLabels } from './areaLabels'
import { COUNTRY_BY_CODE, CURATED_COUNTRIES } from './areas'

/** Names the areas of a search: "Москва, Алматы". */
export function describeRadarGeography(areaCodes: string | null | undefined): string {
  const codes = csvToSet(areaCodes)
  if (codes.size === 0) return t('Россия (по умолчанию)')
  const labels = readAreaLabels()
  // `?? []` lets `flatMap` drop a city that its country covers: '16,1,1002' becomes "Беларусь,
  // Москва", because 1002 lies in 16.
  return [...codes].flatMap((code) => nameOf(code, codes, labels) ?? []).join(', ')
}

/** Returns undefined for a city whose country is in `codes` as well. */
function nameOf(
  code: string,
  codes: ReadonlySet<string>,
  labels: Readonly<Record<string, unknown>>,
): string | undefined {
  const country = COUNTRY_BY_CODE.get(code)
  if (country) return t(country.name)
  for (const { code: countryCode, cities } of CURATED_COUNTRIES) {
    const city = cities.find((each) => each.code === code)
    if (city) return codes.has(countryCode) ? undefined : t(city.name)
  }
  // The labels are read from storage, so a value may be of another type or blank, and an inherited
  // property such as `constructor` must not pass for a name.
  const label = Object.hasOwn(labels, code) ? labels[code] : undefined
  return typeof label === 'string' && label.trim() ? label : t('Регион #{p0}', { p0: code })
}
