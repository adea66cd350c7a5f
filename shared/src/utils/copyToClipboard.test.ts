/*
 * Drives the copy function through its fallback, with the clipboard refusing and a fake copy
 * command that succeeds, reports failure or is absent.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { copyToClipboard } from './copyToClipboard'

afterEach(() => vi.unstubAllGlobals())

it('falls back to the copy command, and never claims a copy that failed', async () => {
  const field = document.createElement('input')
  document.body.append(field)
  field.focus()
  vi.stubGlobal('navigator', { clipboard: { writeText: () => Promise.reject(new Error('denied')) } })
  let copied = ''
  const command = vi.fn(() => {
    // Records what has focus when the command runs, which must be the temporary text area.
    copied = (document.activeElement as HTMLTextAreaElement).value
    return true
  })
  Object.assign(document, { execCommand: command })
  expect(await copyToClipboard('секрет')).toBe(true)
  expect(copied).toBe('секрет')

  command.mockReturnValue(false)
  expect(await copyToClipboard('x')).toBe(false)
  Object.assign(document, { execCommand: undefined })
  expect(await copyToClipboard('x')).toBe(false)
  // After all three attempts, focus is back on the field and no text area remains.
  expect(document.activeElement).toBe(field)
  expect(document.querySelector('textarea')).toBeNull()
})
