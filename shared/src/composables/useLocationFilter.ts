/*
 * Keeps the chosen country, its cities and the areas found by name, and derives the `area_codes`
 * text from them. `applyCodes` goes the other way: it parses a stored text into the same three
 * refs, shows names from storage or a placeholder, and then looks up the missing names. Found
 * areas are told apart by id.
 */
import { computed, readonly, ref, shallowRef } from 'vue'
import { api } from '@shared/api'
import { t } from '@shared/i18n'
import { type LabelStorage, readAreaLabels, rememberAreaLabel, windowStorage } from '@shared/lib/areaLabels'
import {
  assembleAreaCodes,
  COUNTRY_BY_CODE,
  CURATED_COUNTRIES,
  DEFAULT_COUNTRY,
  parseAreaCodes,
  SEARCHED_ONLY,
} from '@shared/lib/areas'

/** An area that was found by name. */
export interface CustomArea {
  id: string
  label: string
}

interface LocationFilterOptions {
  /** Stores the names of found areas; null turns that off. */
  storage?: LabelStorage | null
  resolveLabel?: (id: string) => Promise<string | null>
}

/**
 * A failed request or an answer without a text name gives null, so the caller keeps the
 * placeholder.
 */
async function askAreaName(id: string): Promise<string | null> {
  const area = await api.getArea(id).catch(() => null)
  return typeof area?.name === 'string' ? area.name : null
}

/** The places of a search: as chips to choose, and as the text `area_codes` of the filter records. */
export function useLocationFilter({
  storage = windowStorage(),
  resolveLabel = askAreaName,
}: LocationFilterOptions = {}) {
  const selectedCountry = ref(DEFAULT_COUNTRY)
  // Shallow: only a new Set or array triggers `areaCodes`, so every change below replaces the
  // value instead of mutating it.
  const selectedCities = shallowRef<ReadonlySet<string>>(new Set())
  const customAreas = shallowRef<readonly CustomArea[]>([])

  const cities = computed(() => COUNTRY_BY_CODE.get(selectedCountry.value)?.cities ?? [])
  const areaCodes = computed(() =>
    assembleAreaCodes(
      selectedCountry.value,
      selectedCities.value,
      customAreas.value.map(({ id }) => id),
    ),
  )

  // Cities belong to one country and are cleared with it; found areas stay.
  function selectCountry(code: string) {
    selectedCountry.value = code
    selectWholeCountry()
  }

  function selectAll() {
    selectCountry(DEFAULT_COUNTRY)
    customAreas.value = []
  }

  function selectWholeCountry() {
    selectedCities.value = new Set()
  }

  function toggleCity(code: string) {
    const next = new Set(selectedCities.value)
    // `delete` returns false when the code was not in the set, and then it is added.
    if (!next.delete(code)) next.add(code)
    selectedCities.value = next
  }

  function addCustom({ id, label }: CustomArea) {
    if (customAreas.value.some((area) => area.id === id)) return
    // A found area narrows the search, so the default country gives way to `SEARCHED_ONLY`;
    // `removeCustom` turns this back when the last area goes.
    if (selectedCountry.value === DEFAULT_COUNTRY) selectedCountry.value = SEARCHED_ONLY
    customAreas.value = [...customAreas.value, { id, label }]
    rememberAreaLabel(id, label, storage)
  }

  function removeCustom(id: string) {
    customAreas.value = customAreas.value.filter((area) => area.id !== id)
    if (customAreas.value.length === 0 && selectedCountry.value === SEARCHED_ONLY) selectAll()
  }

  async function nameArea(id: string) {
    const label = await resolveLabel(id).catch(() => null)
    if (!label) return
    rememberAreaLabel(id, label, storage)
    // Maps the list as it is after the wait, so an area removed meanwhile doesn't return.
    customAreas.value = customAreas.value.map((area) => (area.id === id ? { id, label } : area))
  }

  /** Shows the stored areas at once. Resolves when their names have loaded, or failed to. */
  async function applyCodes(text: string | null | undefined): Promise<void> {
    const selection = parseAreaCodes(text)
    // Repeated ids are dropped, as `addCustom` does, so each area is one chip and is asked for
    // once.
    const ids = [...new Set(selection.customIds)]
    const labels = readAreaLabels(storage)
    const known = (id: string) => (typeof labels[id] === 'string' ? labels[id] : '')
    selectedCountry.value = selection.country
    selectedCities.value = new Set(selection.cities)
    customAreas.value = ids.map((id) => ({ id, label: known(id) || t('Регион #{p0}', { p0: id }) }))
    await Promise.all(ids.filter((id) => !known(id)).map(nameArea))
  }

  return {
    selectedCountry: readonly(selectedCountry),
    selectedCities,
    customAreas,
    countries: CURATED_COUNTRIES,
    cities,
    areaCodes,
    selectCountry,
    selectAll,
    selectWholeCountry,
    toggleCity,
    addCustom,
    removeCustom,
    applyCodes,
  }
}
