/*
 * Runs the language module together with its gate component, each test in a freshly imported copy
 * with a loader that the test settles by hand. The tests follow the language from storage,
 * settings and user choices into the texts that `t` returns and the gate shows. Promises are
 * settled in a chosen order, which exposes races between loads, choices and late settings.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import type { InterfaceTranslations } from '.'

const CATALOGUE = {
  'Загрузка…': 'Loading…',
  'Две строки': 'Two lines',
  'Осталось {p0} из {p1}': '{p1} in all, {p0} left',
  Тема: 'Subject',
  'writing::Тема': 'Topic',
  Пусто: '',
}

/** A fresh copy of the module. The test resolves or rejects the loads of its catalogue by hand. */
async function openWindow(stored?: string) {
  // The module keeps its language, catalogue and counters at the top level, so the reset must come
  // before both imports. The gate then shares the instance that the test controls.
  vi.resetModules()
  if (stored) localStorage.setItem('zelvora_interface_language', stored)
  const i18n = await import('.')
  const { default: InterfaceLanguageGate } = await import('./InterfaceLanguageGate.vue')
  const loads: { resolve: (catalogue: InterfaceTranslations) => void; reject: (error: Error) => void }[] = []
  i18n.configureInterfaceTranslations(
    () => new Promise((resolve, reject) => void loads.push({ resolve, reject })),
  )
  // Not awaited: with English stored it stays pending until the test settles `loads[0]`. The
  // loader is called synchronously, so that entry already exists when the gate mounts.
  const starting = i18n.initInterfaceLanguage()
  const gate = mount(InterfaceLanguageGate, { slots: { default: () => i18n.t('Загрузка…') } })
  const press = (label: string) =>
    gate
      .findAll('button')
      .find((button) => button.text() === label)
      ?.trigger('click')
  return { ...i18n, loads, starting, gate, press }
}

/**
 * A timer fires after the queued promise callbacks, so Vue has rendered the new state by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

// Resetting modules doesn't clear storage, so a language saved by one test would otherwise start
// the next.
beforeEach(() => localStorage.clear())

it('translates by the folded text, keeps outer spaces and fills placeholders once', async () => {
  const { t, installInterfaceTranslations, setInterfaceLanguage } = await openWindow()
  installInterfaceTranslations(CATALOGUE)
  expect(t('Осталось {p0} из {p1}', { p0: 200 })).toBe('Осталось 200 из {p1}')
  expect(t('{p0} ₽, №{p1}', { p0: 12_345.6, p1: '12345' })).toBe('12\u00A0345,6 ₽, №12345')

  setInterfaceLanguage('en')
  // `t` reads the language when called, so this table must be built after the switch. "toString"
  // checks that inherited properties aren't taken for translations. With `p0` set to "{p1}", the
  // inserted text stays as it is, because replacement makes a single pass.
  const cases: [string, string][] = [
    [t('  Загрузка…  '), '  Loading…  '],
    [t('Две\n   строки'), 'Two lines'],
    [t('Нет такого'), 'Нет такого'],
    [t('toString'), 'toString'],
    [t('Пусто'), ''],
    [t('Тема'), 'Subject'],
    [t('Тема', undefined, 'writing'), 'Topic'],
    [t('Тема', undefined, 'appearance'), 'Тема'],
    [t('Осталось {p0} из {p1}', { p0: '{p1}', p1: null }), ' in all, {p1} left'],
    [t('Осталось {p0} из {p1}'), '{p1} in all, {p0} left'],
  ]
  for (const [shown, expected] of cases) expect(shown).toBe(expected)
})

it('holds the application back until English is there', async () => {
  const { gate, loads, starting } = await openWindow('en')
  expect(gate.text()).toContain('Loading English…')
  loads[0]?.resolve(CATALOGUE)
  await starting
  await settled()
  expect(gate.text()).toBe('Loading…')
  expect(document.documentElement.lang).toBe('en')
})

it('offers a retry or Russian when the catalogue fails, and tries English at the next start', async () => {
  const { gate, loads, starting, press, hydrateInterfaceLanguage, interfaceLanguageRevision } =
    await openWindow('en')
  loads[0]?.reject(new Error('part-3'))
  await starting
  await settled()
  expect(gate.text()).toContain('English could not be loaded.')
  await press('Retry')
  expect(gate.text()).toContain('Loading English…')
  // A failed load clears `pendingLoad`, so the retry calls the loader again instead of joining the
  // rejected promise.
  expect(loads).toHaveLength(2)
  await press('Продолжить на русском')
  expect(gate.text()).toBe('Загрузка…')

  // Neither the pending load nor the server's settings switch back to English.
  loads[1]?.resolve(CATALOGUE)
  // The revision is current, so only the session's choice of Russian can stop this switch.
  await hydrateInterfaceLanguage('en', interfaceLanguageRevision())
  await settled()
  expect(gate.text()).toBe('Загрузка…')
  expect(localStorage.getItem('zelvora_interface_language')).toBe('en')
})

it('lets a choice win over settings that were read before it', async () => {
  const { t, loads, prepareInterfaceLanguage, setInterfaceLanguage, ...i18n } = await openWindow()
  const late = i18n.interfaceLanguageRevision()
  const prepared = Promise.all([prepareInterfaceLanguage('en'), prepareInterfaceLanguage('en')])
  // Both calls share one pending load.
  expect(loads).toHaveLength(1)
  loads[0]?.resolve(CATALOGUE)
  await prepared
  setInterfaceLanguage('en')
  // `late` was read before the choice raised the revision, so "ru" is ignored. The call below
  // passes the current revision and does switch.
  await i18n.hydrateInterfaceLanguage('ru', late)
  expect(t('Загрузка…')).toBe('Loading…')

  await i18n.hydrateInterfaceLanguage('ru', i18n.interfaceLanguageRevision())
  expect(t('Загрузка…')).toBe('Загрузка…')
  expect(localStorage.getItem('zelvora_interface_language')).toBe('ru')
})

it('recovers from a failed start when the settings say English and the load succeeds', async () => {
  const { gate, loads, starting, ...i18n } = await openWindow('en')
  loads[0]?.reject(new Error('offline'))
  // Waiting lets the failed load clear first; otherwise the settings would join it and reject too.
  await starting
  const hydrated = i18n.hydrateInterfaceLanguage('en', i18n.interfaceLanguageRevision())
  loads[1]?.resolve(CATALOGUE)
  await hydrated
  await settled()
  expect(gate.text()).toBe('Loading…')
})

it('loads the real catalogue from all its parts', async () => {
  const { loadEnglishInterface } = await openWindow()
  expect(await loadEnglishInterface()).toMatchObject({ Тема: 'Subject', 'run-state::Запуск': 'Starting' })
})
