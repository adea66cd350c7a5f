/*
 * Checks that the page for linking Telegram drops the result of one task when just the query of
 * its address changes.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { fakeService } from '../../../test/ui/fakeService'
import LinkTelegram from './LinkTelegram.vue'

it('starts again when its query asks for the other task', async () => {
  fakeService(() => ({ user_id: 1, telegram_id: 7 }))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/link-telegram', component: LinkTelegram }],
  })
  await router.push('/link-telegram')
  const page = mount(RouterView, { global: { plugins: [router] } })
  await flushPromises()
  expect(page.text()).toContain('Telegram уже привязан')
  // The path stays the same, so the router reuses the mounted component, and the page has to react
  // to the new query itself.
  await router.push('/link-telegram?from=hh-conflict')
  expect(page.text()).toContain('Запрос на перенос не найден.')
})
