import { readonly, ref, shallowRef } from 'vue'

type Industries = (typeof import('@shared/constants/industries'))['INDUSTRY_OPTIONS']

const MOST_MATCHES = 8

/** The list of industries, which is large and loaded when a field first needs it. */
export function useIndustries() {
  const options = shallowRef<Industries>([])
  const status = ref<'idle' | 'loading' | 'ready' | 'error'>('idle')

  /** After a failure the next call tries again. */
  async function load() {
    if (status.value === 'loading' || status.value === 'ready') return
    status.value = 'loading'
    try {
      options.value = (await import('@shared/constants/industries')).INDUSTRY_OPTIONS
      status.value = 'ready'
    } catch {
      status.value = 'error'
    }
  }

  /** An industry with its group, since some share a name with theirs. A code that the list lacks stands for itself. */
  function labelOf(code: string): string {
    const option = options.value.find(({ value }) => value === code)
    if (!option) return code
    return option.parent ? `${option.label} · ${option.parent}` : option.label
  }

  function find(text: string, chosen: ReadonlySet<string>): string[] {
    const query = text.trim().toLocaleLowerCase()
    if (!query) return []
    const has = (name = '') => name.toLocaleLowerCase().includes(query)
    return options.value
      .filter(({ value, label, parent }) => !chosen.has(value) && (has(label) || has(parent)))
      .slice(0, MOST_MATCHES)
      .map(({ value }) => value)
  }

  return { status: readonly(status), load, labelOf, find }
}
