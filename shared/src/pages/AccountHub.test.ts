/*
 * Checks the account hub, whose cards sum up accounts, letters, automation, profile and limits in
 * a line each. `openPage` takes the answers by path and fails the other requests, so a test sets
 * up just the data its cards need. `card` then reads the text of one link. Further tests cover
 * passing a sign-in result on to the profile and reloading limits when the HH account changes.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json } from '../../../test/ui/fakeService'
import AccountHub from './AccountHub.vue'

beforeEach(resetServerQueries)

async function openPage(answers: Record<string, object>, address = '/account') {
  // Paths that a test doesn't list get a 500, which also shows that one failed request leaves the
  // other cards working. The object is read at each request, so it can be changed later.
  fakeService(({ path }) => answers[path.replace('/api', '')] ?? json({}, 500))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/account', component: AccountHub },
      { path: '/:page(.*)', component: { render: () => null } },
    ],
  })
  await router.push(address)
  const page = mount(RouterView, { global: { plugins: [router] } })
  await flushPromises()
  // The title and the line below it come out as one text with no space between them, as in `Не
  // привязан` right after `Аккаунты HH`.
  const card = (path: string) => page.get(`[href^="${path}"] .main`).text()
  return { page, router, card }
}

const accounts = (valid: number, expired: number) => ({
  items: [...Array<object>(valid).fill({ is_valid: true }), ...Array<object>(expired).fill({})],
})

// The first number includes expired accounts: two valid and one expired make 3. Eleven checks the
// Russian forms, since 11 takes the plural although it ends in 1.
it.each([
  [accounts(0, 0), 'Не привязан'],
  [accounts(1, 0), '1 аккаунт'],
  [accounts(2, 1), '3 аккаунта · 1 требует входа'],
  [accounts(0, 11), '11 аккаунтов · 11 требуют входа'],
])('counts HH accounts and those that need a sign-in (%#)', async (sessions, line) => {
  const { card } = await openPage({ '/hh/sessions': sessions })
  expect(card('/hh-accounts')).toBe(`Аккаунты HH${line}`)
  // Its neighbours failed, and keep only their titles.
  expect([card('/account/ai'), card('/account/automation')]).toEqual(['AI и письма', 'Автоматизация'])
})

/**
 * `fixed_cover_letter` decides who writes: null or a missing field means the AI, while an empty
 * text already counts as an own letter. Switching letters off outweighs both.
 */
const AI = { use_cover_letter: true, fixed_cover_letter: null, ignore_ai_cover_letter_filter: false }
/**
 * Hours of null mean every four hours, but an empty list means by hours. A missing session takes
 * precedence over `enabled`.
 */
const BOOST = { enabled: true, has_session: true, boost_hours: null }

it.each([
  [AI, 'AI-письма · умный фильтр', BOOST, 'Автоподъём каждые 4 ч'],
  [{ use_cover_letter: true }, 'AI-письма', { ...BOOST, boost_hours: [] }, 'Автоподъём по часам'],
  [{ ...AI, fixed_cover_letter: '' }, 'Своё письмо', { ...BOOST, enabled: false }, 'Автоподъём выключен'],
  [{ ...AI, use_cover_letter: false }, 'Без писем', { ...BOOST, has_session: false }, 'Нужен аккаунт HH'],
])('says who writes letters and when the resume is moved up (%#)', async (settings, letters, boost, line) => {
  const { card } = await openPage({ '/settings': { filters: {}, ...settings }, '/resume-boost': boost })
  expect([card('/account/ai'), card('/account/automation')]).toEqual([
    `AI и письма${letters}`,
    `Автоматизация${line}`,
  ])
})

// The avatar shows Л, the first letter after the emoji, and the space at the end of the name is
// dropped. Telegram is known from `telegram_id`, not from the list of linked providers.
it('greets the user, whose name may begin with a sign, and lists their sign-ins', async () => {
  const { page, card } = await openPage({
    '/auth/me': { username: '🦊 лиса ', telegram_id: 1 },
    '/auth/providers': { providers: [{ id: 'vk', name: 'VK ID', enabled: true }] },
    '/auth/linked-providers': { linked: [{ provider: 'vk' }] },
  })
  expect(page.get('header').text()).toContain('ЛПривет, 🦊 лиса')
  expect(card('/account/profile')).toBe('Профиль🦊 лиса · VK ID, Telegram')
})

it.each(['/account?error=access_denied', '/account'])(
  'passes the result of linking a sign-in provider on to the profile page, opened at %s',
  async (address) => {
    const { router } = await openPage({}, address)
    // The result can also arrive while the hub is already open. It is then not mounted again, so
    // it has to follow changes of the address as well.
    if (address === '/account') await router.push('/account?error=access_denied')
    await flushPromises()
    expect(router.currentRoute.value.fullPath).toBe('/account/profile?error=access_denied')
  },
)

it('shows the limit of each job board in the window in which it counts', async () => {
  // A calendar day is worded as today even though it has 24 hours, while a rolling window names
  // its length. A limit of null is shown as a dash.
  const day = { window_kind: 'calendar_day', window_hours: 24 }
  const answers: Record<string, object> = {
    '/limits': {
      platforms: {
        hh: { used: 5, limit: 200, window_kind: 'rolling', window_hours: 1 },
        linkedin: { used: 3, limit: null, ...day },
        avito: { used: 0, limit: 10, ...day },
      },
      linkedin_governor: { daily_limit: 10, week: 12, weekly_limit: 50 },
    },
  }
  const { page } = await openPage(answers)
  const limits = () => page.findAll('.limits li .what').map((row) => row.text())
  expect(limits()).toEqual([
    'HH5 / 200за 1 час',
    'LinkedIn3 / —за сегодня Прогрев аккаунта: до 10 в день, 12 / 50 за неделю',
    'Avito0 / 10за сегодня',
  ])

  // Another HH account has a limit of its own.
  answers['/limits'] = { platforms: { hh: { used: 60, limit: 200, ...day } } }
  notifyServerStateEvent('hh-session-switched')
  await flushPromises()
  expect(limits()).toEqual(['HH60 / 200за сегодня'])
})
