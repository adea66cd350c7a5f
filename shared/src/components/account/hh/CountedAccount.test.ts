import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService } from '../../../../../test/ui/fakeService'
import CountedAccount from './CountedAccount.vue'

const main = { id: 1, label: 'Основной', is_active: true }
const other = { id: 2, hh_email: '79991234567', is_active: false }

it('names the active account of several, and follows a switch', async () => {
  let items: object[] = [main]
  fakeService(() => ({ items }))
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const note = mount(CountedAccount, { global: { plugins: [router] } })
  const after = async (accounts: object[]) => {
    items = accounts
    notifyServerStateEvent('hh-session-switched')
    await flushPromises()
    return note.text()
  }
  // One account needs no name, and a second link to it makes no second account.
  expect(await after([main])).toBe('')
  expect(await after([main, { ...other, duplicate_of: 1 }])).toBe('')
  expect(await after([main, other])).toBe('аккаунт Основной')
  expect(
    await after([
      { ...main, is_active: false },
      { ...other, is_active: true },
    ]),
  ).toBe('аккаунт +7 (999) 123-45-67')
})
