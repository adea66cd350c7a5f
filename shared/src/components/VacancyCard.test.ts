/*
 * Plays finger drags and button decisions on a vacancy card under fake timers. A drag sets the
 * offset while it lasts, its release decides or lets the card return, and the animated event
 * follows after a delay. The last test covers how the snippet and the link are drawn.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import VacancyCard from './VacancyCard.vue'

const vacancy = {
  id: '1',
  title: 'Аналитик',
  url: 'https://hh.ru/vacancy/1',
  employer: 'Синий Кит',
  snippet: 'Знание <highlighttext>SQL</highlighttext> &amp; &lt;b&gt;C++&lt;/b&gt;',
}
const show = (url = vacancy.url) =>
  mount(VacancyCard, { props: { vacancy: { ...vacancy, url }, decision: null } })
type Card = ReturnType<typeof show>

const touch = (card: Card, event: string, x = 0, y = 0) =>
  card.trigger(event, { touches: [{ clientX: x, clientY: y }] })
/**
 * The drag starts at 0, 0, so x and y are also the distances travelled.
 */
async function drag(card: Card, x: number, y: number) {
  await touch(card, 'touchstart')
  await touch(card, 'touchmove', x, y)
}
const offset = (card: Card) => (card.element as HTMLElement).style.getPropertyValue('--offset')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The card follows a drag that is at least as wide as high: 11 by 12 does not move it, 11 by 11
// does. A decision needs more than 80 sideways, so 80 falls back and 81 decides, with the sign
// choosing between like and skip.
it.each([
  { x: 9, y: 9, moves: 0, decides: undefined },
  { x: 11, y: 12, moves: 0, decides: undefined },
  { x: 11, y: 11, moves: 11, decides: undefined },
  { x: 80, y: 0, moves: 80, decides: undefined },
  { x: 81, y: 0, moves: 81, decides: 'like' },
  { x: -81, y: 60, moves: -81, decides: 'skip' },
])('a drag by $x and $y moves it by $moves and decides $decides', async ({ x, y, moves, decides }) => {
  const card = show()
  await drag(card, x, y)
  expect(offset(card)).toBe(String(moves))
  await touch(card, 'touchend')
  // Pins the delay to exactly 300 ms after the release.
  vi.advanceTimersByTime(299)
  expect(card.emitted('animated')).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect(card.emitted('animated')).toEqual(decides && [[decides]])
  if (!decides) expect(offset(card)).toBe('0')
})

it.each(['h2', '.out'])('is not decided by two fingers, the second one on %s', async (place) => {
  const card = show()
  await touch(card, 'touchstart')
  // The first finger travels to -120, which alone would be enough to skip; the second finger is
  // what cancels the drag.
  const fingers = (x: number) => ({
    touches: [
      { clientX: x, clientY: 0 },
      { clientX: 100 - x, clientY: 0 },
    ],
  })
  await card.get(place).trigger('touchstart', fingers(0))
  await card.trigger('touchmove', fingers(-120))
  await touch(card, 'touchend')
  expect(card.emitted('decided')).toBeUndefined()
})

it('leaves once, also when a finger lets go while a button’s decision begins', async () => {
  const card = show()
  await drag(card, -120, 0)
  await card.setProps({ decision: 'like' })
  vi.advanceTimersByTime(100)
  // The release comes after the button's decision has begun. The drag's skip wins, and setting the
  // decision again starts no second departure.
  await touch(card, 'touchend')
  await card.setProps({ decision: null })
  await card.setProps({ decision: 'like' })
  vi.advanceTimersByTime(2000)
  expect(card.emitted('animated')).toEqual([['skip']])
})

it('shows a stranger’s snippet as text, and links only to safe addresses', () => {
  const card = show()
  // Highlight tags disappear, while escaped markup is decoded and shown as plain characters.
  expect(card.text()).toContain('Знание SQL & <b>C++</b>')
  expect(card.get('a').attributes('href')).toBe(vacancy.url)
  expect(show('javascript:alert(1)').find('a').exists()).toBe(false)
})
