import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { initAuth } from '@/auth'
import { type Letter, resetRunStore } from '@/stores/run'
import { fakeSidecar } from '../../../../test/ui/fakeSidecar'
import { useLetterDraft } from './useLetterDraft'

beforeEach(async () => {
  fakeSidecar()
  await initAuth()
})
afterEach(resetRunStore)

it('a letter that is changed back during its save is unsaved afterwards', async () => {
  const stored = shallowRef<Letter<'fixed'>>({ mode: 'fixed', text: 'Добрый день!' })
  const letter = effectScope().run(() =>
    useLetterDraft({ key: () => 'hh', stored: () => stored.value, firstMode: 'fixed' }),
  )!
  letter.text = 'Здравствуйте!'
  let answer = () => {}
  const saved = letter.save({
    send: async (_client, sent) => {
      await new Promise<void>((resolve) => (answer = resolve))
      stored.value = sent
    },
    failure: '',
  })
  await flushPromises()
  letter.text = 'Добрый день!'
  answer()
  expect(await saved).toBe(true)
  expect([letter.text, letter.dirty]).toEqual(['Добрый день!', true])
})
