/*
 * Follows the release notes dialog through several visits, with local storage as the memory
 * between them. The gate tells whether the introduction is being checked, shown or hidden, and a
 * visit is one mount through start.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import {
  formatReleaseDate,
  LATEST_WHATS_NEW_ID,
  WHATS_NEW_RELEASES,
  WHATS_NEW_SEEN_KEY as KEY,
} from './whatsNew/whatsNew'
import WhatsNewModal from './WhatsNewModal.vue'

beforeEach(() => localStorage.clear())

const dates = () => [...document.querySelectorAll('[role="dialog"] article p')].map((p) => p.textContent)
const newest = (count: number) => WHATS_NEW_RELEASES.slice(0, count).map(({ id }) => formatReleaseDate(id))

async function start(gate: string) {
  const modal = mount(WhatsNewModal, { props: { gate }, attachTo: document.body })
  // The dialog's content may come through a dynamic import, so that is awaited before the pending
  // updates.
  await vi.dynamicImportSettled()
  await flushPromises()
  return modal
}

it('shows the four newest releases once, to whoever is not being introduced', async () => {
  const modal = await start('checking')
  expect(dates()).toEqual([])
  await modal.setProps({ gate: 'hide', enabled: false })
  expect(dates()).toEqual([])
  await modal.setProps({ enabled: true })
  expect(dates()).toEqual(newest(4))
  expect(document.body.textContent).toContain('более ранние скрыты')
  // Showing the notes does not yet count as having seen them; only closing stores the newest id.
  expect(localStorage.getItem(KEY)).toBeNull()

  document.querySelector<HTMLElement>('[role="dialog"] footer button')!.click()
  await flushPromises()
  expect(dates()).toEqual([])
  expect(localStorage.getItem(KEY)).toBe(LATEST_WHATS_NEW_ID)
  // Removes the first visit from the document, since dates reads the whole page.
  modal.unmount()
  await start('hide')
  expect(dates()).toEqual([])
})

// A new user is marked as up to date and gets nothing later. An older reader's mark stays put, so
// the two newer releases appear on the next visit.
it.each([
  ['a new user', null, LATEST_WHATS_NEW_ID, 0],
  ['one who has read older notes', '2026-09-04', '2026-09-04', 2],
])('%s gets no news beside the introduction', async (_, seen, kept, later) => {
  if (seen) localStorage.setItem(KEY, seen)
  const modal = await start('show')
  await modal.setProps({ gate: 'hide' })
  expect(dates()).toEqual([])
  expect(localStorage.getItem(KEY)).toBe(kept)
  modal.unmount()
  await start('hide')
  expect(dates()).toEqual(newest(later))
})

it('keeps silent when it could not remember having spoken', async () => {
  // With the storage gone nothing can be read or written, and the dialog stays away instead of
  // returning at every visit.
  vi.stubGlobal('localStorage', undefined)
  await start('hide')
  // Restored before the assertion, so that a failure here cannot spoil the storage for later
  // tests.
  vi.unstubAllGlobals()
  expect(dates()).toEqual([])
})

// Text that is not a full, existing date comes back unchanged, as with month 13.
it('writes the day of a release, and leaves alone what is none', () => {
  const texts = ['2026-09-04', '2026-13-01', '2026-09', 'скоро']
  expect(texts.map(formatReleaseDate)).toEqual(['4 сентября 2026', '2026-13-01', '2026-09', 'скоро'])
})
