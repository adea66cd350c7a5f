import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useToastState } from '@shared/composables/useToast'
import ExternalLink from './ExternalLink.vue'

const openExternal = vi.fn<(url: string) => Promise<void>>()
const draw = (href: string | null | undefined, variant?: 'plain') =>
  mount(ExternalLink, { props: { href, variant }, slots: { default: () => 'Вакансия' } })

beforeEach(() => {
  openExternal.mockReset().mockResolvedValue()
  vi.stubGlobal('desktop', { openExternal })
})
afterEach(() => vi.unstubAllGlobals())

it('opens a web address in the browser, and tells when none opens', async () => {
  const link = draw('https://hh.ru/vacancy/1')
  await link.get('a').trigger('click')
  expect(openExternal).toHaveBeenCalledWith('https://hh.ru/vacancy/1')

  openExternal.mockRejectedValue(new Error('no browser'))
  await link.get('a').trigger('click')
  await vi.waitFor(() =>
    expect(useToastState().toasts.value.at(-1)?.message).toContain('https://hh.ru/vacancy/1'),
  )
})

it.each([undefined, null, '', 'javascript:alert(1)', 'mailto:a@b.ru', 'https://user:pass@hh.ru'])(
  'is no link for %s',
  (href) => {
    expect([draw(href).find('a, button').exists(), draw(href).text()]).toEqual([false, 'Вакансия'])
    expect(draw(href, 'plain').text()).toBe('')
  },
)
