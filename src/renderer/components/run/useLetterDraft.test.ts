/*
 * Checks what useLetterDraft does when a save overlaps with an edit or with another save. The
 * stored letter is a plain ref, and the `send` of each test writes to it in place of a real
 * request, so the test decides when the stored version changes.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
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

/**
 * The composable sets up a watcher outside a component, so it gets an effect scope that is stopped
 * when the test ends.
 */
function openLetter() {
  const stored = shallowRef<Letter<'fixed'>>({ mode: 'fixed', text: 'Добрый день!' })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const letter = scope.run(() =>
    useLetterDraft({ key: () => 'hh', stored: () => stored.value, firstMode: 'fixed' }),
  )!
  return { stored, letter }
}

it('a letter that is changed back during its save is unsaved afterwards', async () => {
  const { stored, letter } = openLetter()
  letter.text = 'Здравствуйте!'
  let answer = () => {}
  const saved = letter.save({
    send: async (_client, sent) => {
      await new Promise<void>((resolve) => (answer = resolve))
      stored.value = sent
    },
    failure: '',
  })
  // Lets the save get as far as `send`, which assigns `answer`. Otherwise `answer()` would call
  // the empty function and the save would never end.
  await flushPromises()
  letter.text = 'Добрый день!'
  answer()
  expect(await saved).toBe(true)
  // The text equals the letter stored before the save, but the stored one is now 'Здравствуйте!',
  // so the draft has to stay.
  expect([letter.text, letter.dirty]).toEqual(['Добрый день!', true])
})

it('a start right after the save of a letter waits for it, and sends only what has changed since', async () => {
  const { stored, letter } = openLetter()
  const sent: string[] = []
  const save = () =>
    letter.save({
      send: async (_client, { mode, text }) => {
        sent.push(text)
        await flushPromises()
        stored.value = { mode, text }
      },
      failure: '',
    })
  letter.text = 'Здравствуйте!'
  expect(await Promise.all([save(), save()])).toEqual([true, true])
  letter.text = 'Привет!'
  const first = save()
  await Promise.resolve()
  letter.text = 'Доброе утро!'
  expect(await Promise.all([first, save()])).toEqual([true, true])
  // Four saves send three letters: the second one waits for the first, finds nothing unsaved and
  // returns its result.
  expect(sent).toEqual(['Здравствуйте!', 'Привет!', 'Доброе утро!'])
})
