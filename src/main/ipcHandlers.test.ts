/*
 * Runs the page's calls against the real handlers. The fake shell keeps each registered handler in
 * a map under its channel, and the tests look them up there as an incoming call would. The resume
 * store is a real one on a temporary folder, so the resume tests also cover what is stored, while
 * the account owner and the file dialog are mocks whose answers a test can change between calls or
 * in the middle of one.
 */
import { expect, it, vi } from 'vitest'
import { IPC_CHANNELS, type SidecarInfo } from '../bridge/channels'
import { type IpcDependencies, registerIpcHandlers } from './ipcHandlers'
import { ResumeStore } from './ResumeStore'
import { temporaryFolder } from './testing/temporaryFolder'

const CV = { path: '/cv.pdf', name: 'cv.pdf' }

function setUp() {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  // The handlers read this same object at call time, so a test can fill in the info after
  // registration.
  const sidecar = { info: null as SidecarInfo | null, state: 'restarting' as const }
  const confirmedOwner = vi.fn<() => Promise<string | null>>(() => Promise.resolve('1'))
  const pickResumeFile = vi.fn<IpcDependencies['pickResumeFile']>(() => Promise.resolve(CV))
  const openExternal = vi.fn(() => Promise.resolve())
  const resumeStore = new ResumeStore(`${temporaryFolder()}/resume.json`)
  registerIpcHandlers({
    shell: { openExternal, handle: (channel, handler) => handlers.set(channel, handler) },
    sidecar,
    resumeStore,
    pickResumeFile,
    accountOwner: { confirmedOwner, setToken: vi.fn(), clearToken: vi.fn() },
    checkSignOut: vi.fn(),
    tokenStore: { get: vi.fn(), lasts: true },
    deviceLogin: { start: vi.fn(), cancel: vi.fn() },
    deviceLoginEvents: { take: () => null },
    showNotification: vi.fn(),
    getUpdateStatus: vi.fn(),
    installUpdate: () => false,
  })
  // The optional call turns a channel without a handler into undefined instead of an error, so a
  // test that expects a rejection fails in that case.
  const call = (key: keyof typeof IPC_CHANNELS, ...args: unknown[]) =>
    Promise.resolve(handlers.get(IPC_CHANNELS[key])?.(...args))
  return { call, sidecar, confirmedOwner, pickResumeFile, openExternal, resumeStore }
}

it('names the sidecar’s state until it can be reached', async () => {
  const { call, sidecar } = setUp()
  await expect(call('sidecarInfo')).rejects.toThrow('Sidecar ещё не готов (state=restarting)')
  sidecar.info = { port: 1, token: 'token' }
  expect(await call('sidecarInfo')).toEqual(sidecar.info)
})

it('opens web addresses only', async () => {
  const { call, openExternal } = setUp()
  await expect(call('openExternal', 'mailto:help@zelvora.example')).rejects.toThrow('отклонён')
  expect(openExternal).not.toHaveBeenCalled()
  await call('openExternal', 'https://hh.ru/')
  expect(openExternal).toHaveBeenCalledWith('https://hh.ru/')
})

it('keeps the chosen resume for the account, also when a later dialog is cancelled', async () => {
  const { call, pickResumeFile } = setUp()
  const status = { ...CV, exists: false }
  expect(await call('resumePick')).toEqual(status)
  // A cancelled dialog gives null. The handler then skips the write and answers with the status of
  // the resume stored before.
  pickResumeFile.mockResolvedValue(null)
  expect(await call('resumePick')).toEqual(status)
  expect(await call('resumeClear')).toBeNull()
  expect(await call('resumeGet')).toBeNull()
})

it('stores no resume when the account changes while the dialog is open', async () => {
  const { call, confirmedOwner, resumeStore } = setUp()
  // The handler asks for the owner before and after the dialog. It gets '1' first and '2' from
  // then on, so the two answers differ and the chosen file is dropped.
  confirmedOwner.mockResolvedValueOnce('1').mockResolvedValue('2')
  expect(await call('resumePick')).toBeNull()
  expect(resumeStore.readAll()).toBeNull()
})

it('asks for no file while signed out, and fails while nobody can say who is signed in', async () => {
  const { call, confirmedOwner, pickResumeFile } = setUp()
  confirmedOwner.mockResolvedValue(null)
  expect(await call('resumePick')).toBeNull()
  confirmedOwner.mockRejectedValue(new Error('unconfirmed'))
  for (const channel of ['resumeGet', 'resumePick', 'resumeClear'] as const) {
    await expect(call(channel)).rejects.toThrow('unconfirmed')
  }
  // Covers both halves of the test: neither a missing owner nor a failed confirmation may get as
  // far as the dialog.
  expect(pickResumeFile).not.toHaveBeenCalled()
})
