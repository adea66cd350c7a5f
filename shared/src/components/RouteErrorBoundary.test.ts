/*
 * Mounts the boundary round a small page that throws on drawing while a shared switch is on. The
 * tests flip the switch and then retry or change resetKey, checking which errors the boundary
 * keeps and which go on to the application's handler.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import RouteErrorBoundary from './RouteErrorBoundary.vue'

/**
 * Created through vi.hoisted because vi.mock is lifted above ordinary declarations, and its
 * factory needs this function to exist already.
 */
const reportClientError = vi.hoisted(() => vi.fn())
vi.mock(import('@shared/lib/errorHandling'), async (original) => ({
  ...(await original()),
  reportClientError,
}))

/**
 * Shared by both tests and not reset between them, so each one sets the state it needs.
 */
const broken = ref(false)
const Page = defineComponent({
  setup() {
    // Local state that tells a rebuilt page from a redrawn one: after a press the text is "page
    // x", and only a new instance goes back to "page".
    const typed = ref('')
    return () => {
      if (broken.value) throw new Error('no drawing')
      return h('button', { onClick: () => (typed.value += 'x') }, `page ${typed.value}`)
    }
  },
})

it('takes the place of a page that cannot be drawn, reports it once, and builds it anew', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const globalHandler = vi.fn()
  const boundary = mount(RouteErrorBoundary, {
    props: { resetKey: '/run' },
    slots: { default: () => h(Page) },
    global: { config: { errorHandler: globalHandler } },
  })
  await boundary.get('button').trigger('click')
  expect(boundary.text()).toBe('page x')

  broken.value = true
  await vi.waitFor(() =>
    expect(boundary.get('[role="alert"]').text()).toContain('Не удалось показать раздел'),
  )
  expect(reportClientError).toHaveBeenCalledExactlyOnceWith('render', expect.any(Error), expect.any(String))
  expect(globalHandler).not.toHaveBeenCalled()

  // Retrying while the page still throws has to bring the alert back and not leave an empty place.
  await boundary.get('button').trigger('click')
  expect(boundary.find('[role="alert"]').exists()).toBe(true)

  broken.value = false
  await boundary.get('button').trigger('click')
  expect(boundary.text()).toBe('page')
})

it('shows the next page after a failure, and leaves the errors of a press alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const globalHandler = vi.fn()
  const press = () => {
    throw new Error('pressed')
  }
  broken.value = true
  const boundary = mount(RouteErrorBoundary, {
    props: { resetKey: '/run' },
    slots: { default: () => [h(Page), h('a', { onClick: press })] },
    global: { config: { errorHandler: globalHandler } },
  })
  await vi.waitFor(() => expect(boundary.find('[role="alert"]').exists()).toBe(true))
  broken.value = false
  // The new key alone clears the failure; no button is pressed.
  await boundary.setProps({ resetKey: '/home' })
  expect(boundary.text()).toBe('page')

  // An error from an event handler does not spoil the drawing, so it goes to the application's
  // handler and the page stays.
  await boundary.get('a').trigger('click')
  expect(globalHandler).toHaveBeenCalledOnce()
  expect(boundary.text()).toBe('page')
})
