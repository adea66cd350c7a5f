/*
 * Checks the dialog that asks for an update when the client is older than the required version.
 * The test plays the host: `bridge` takes the place of `window.desktop`, and `publish` pushes a
 * status into the mounted dialog. The first button follows the update's progress, and the second
 * opens the download page.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import type { DesktopUpdateStatus } from '../../bridge/channels'
import UpdateRequiredOverlay from './UpdateRequiredOverlay.vue'

const DOWNLOAD = 'https://zelvora.example/desktop'

/**
 * Set when the dialog subscribes, so it can be called only after the mount in `beforeEach`.
 */
let publish: (status: DesktopUpdateStatus) => void
const bridge = {
  onUpdateStatus: (listener: typeof publish) => {
    publish = listener
    return () => {}
  },
  getUpdateStatus: vi.fn<() => Promise<DesktopUpdateStatus>>(),
  installUpdate: vi.fn<() => Promise<boolean>>(),
  openExternal: vi.fn<(url: string) => Promise<void>>(),
}
const buttons = () => [...document.querySelectorAll<HTMLElement>('[role="alertdialog"] button')]
const label = () => buttons()[0]?.textContent.trim()
const press = async (index = 0) => {
  buttons()[index]?.click()
  await vi.waitFor(() => nextTick())
}

beforeEach(() => {
  vi.stubGlobal('desktop', bridge)
  bridge.getUpdateStatus.mockResolvedValue({ phase: 'idle', revision: 0 })
  // The last test leaves a rejecting `openExternal` behind, and recorded calls would spoil the
  // check that nothing was opened.
  bridge.openExternal.mockReset().mockResolvedValue()
  const props = { currentVersion: '1.1.24', minVersion: '1.2', downloadUrl: DOWNLOAD }
  mount(UpdateRequiredOverlay, { props, attachTo: document.body })
})

it('shows the download as the host reports it, whatever comes late, and leaves the link to the user', async () => {
  publish({ phase: 'downloading', revision: 5, percent: 37 })
  // Revision 4 is older than the 5 already shown, so this status is dropped and the label stays at
  // 37%.
  publish({ phase: 'idle', revision: 4 })
  await nextTick()
  expect(label()).toBe('Скачиваем обновление… 37%')
  await press()
  // Pressing the progress button must not open the browser; that takes the second button.
  expect(bridge.openExternal).not.toHaveBeenCalled()
  await press(1)
  expect(bridge.openExternal).toHaveBeenCalledWith(DOWNLOAD)
})

it('installs even when a draft can’t be saved, and offers the page when the install does not start', async () => {
  // A guard that rejects stands for a draft that can't be saved. It is registered outside the
  // dialog, so the test has to release it itself.
  const release = registerWritingLeaveGuard(() => Promise.reject(new Error('unsaved')))
  publish({ phase: 'downloaded', revision: 6, version: '1.2' })
  bridge.installUpdate.mockResolvedValueOnce(true)
  await press()
  expect(label()).toBe('Устанавливаем…')
  publish({ phase: 'installing', revision: 7 })
  // Going from "installing" back to "downloaded" under a higher revision means that the install
  // did not start. The button is offered again, and the page is not opened unasked.
  publish({ phase: 'downloaded', revision: 8 })
  await nextTick()
  expect([label(), bridge.openExternal.mock.calls]).toEqual(['Перезапустить и обновить', []])

  bridge.installUpdate.mockRejectedValueOnce(new Error('no'))
  // With both the install and the browser failing, the address itself has to appear in the
  // message, so that the user can still reach the page.
  bridge.openExternal.mockRejectedValue(new Error('no browser'))
  await press()
  await vi.waitFor(() => expect(document.querySelector('[role="alert"]')?.textContent).toContain(DOWNLOAD))
  expect(label()).toBe('Перезапустить и обновить')
  release()
})
