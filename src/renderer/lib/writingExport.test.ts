/*
 * Follows a document from its inline markup through its blocks to the finished text and the file
 * name, then checks the two ways out: the clipboard and a download. The browser's part in these is
 * replaced by stubs, so the tests can read what was handed over.
 */
import { afterEach, expect, it, vi } from 'vitest'
import {
  copyWriting,
  downloadWriting,
  plainInline,
  writingBlocks,
  writingExport,
  writingFilename,
} from './writingExport'

// Without this, a navigator that has no clipboard would stay in place for later tests.
afterEach(() => vi.unstubAllGlobals())

// In the third case "* 3 *" is read as emphasis: the signs go but the spaces stay, hence the
// double spaces. Single underscores are kept, and a link can't run over a line break.
it.each([
  ['a [link](https://x.test/a_(b) and ![a picture](p.png)', 'a link and a picture'],
  ['**bold**, __bold__, `code` and *emphasis*', 'bold, bold, code and emphasis'],
  ['snake_case_name, 2 * 3 * 4 = 24, [not](a\nlink)', 'snake_case_name, 2  3  4 = 24, [not](a\nlink)'],
])('removes inline markup: %s', (text, plain) => expect(plainInline(text)).toBe(plain))

it.each([
  ['## Word', 'heading', 'Word'],
  ['#word', 'paragraph', '#word'],
  ['####### word', 'paragraph', '####### word'],
  ['  ## word', 'paragraph', '  ## word'],
  ['  * word', 'list', 'word'],
  ['12) word', 'list', 'word'],
  ['3.5 million', 'paragraph', '3.5 million'],
  ['-word', 'paragraph', '-word'],
])('reads the line "%s"', (line, type, text) => {
  // The line stands between blank ones that use different line breaks, so a single block also
  // proves that "\r\n" and a lone "\r" both end a line and that blank lines are dropped.
  expect(writingBlocks(`\r\n${line}\r \n`)).toEqual([expect.objectContaining({ type, text })])
})

it('writes both files', () => {
  const content = { title: 'On **reports**', body_markdown: '# Why\r\n- one\r\n- *two*\rEnd' }
  // "md" keeps the markup and changes just the line breaks, while "txt" removes it and puts an
  // empty line between blocks.
  expect(writingExport(content, 'md')).toBe('# On **reports**\n\n# Why\n- one\n- *two*\nEnd\n')
  expect(writingExport(content, 'txt')).toBe('On reports\n\nWhy\n\n• one\n\n• two\n\nEnd\n')
  const empty = { title: '', body_markdown: '' }
  expect([writingExport(empty, 'md'), writingExport(empty, 'txt')]).toEqual(['\n', '\n'])
  // Two line breaks follow the title and one ends the file, even with no block between them.
  expect(writingExport({ ...empty, title: 'A' }, 'txt')).toBe('A\n\n\n')
})

// NFKC turns the full-width slash into "/", which is then replaced. In the last case the cut at 90
// units keeps half of the emoji; that half is removed, which leaves 89.
it.each([
  ['Reports: who/why?', 'Reports- who-why-'],
  ['a\uFF0Fb\u200Bc\nd', 'a-b-c-d'],
  [' .. .', 'linkedin-draft'],
  ['x'.repeat(89) + '😀', 'x'.repeat(89)],
])('names the file of "%s"', (title, name) => expect(writingFilename(title, 'txt')).toBe(`${name}.txt`))

it('copies and saves the text, or says that it could not', async () => {
  const content = { title: 'A', body_markdown: '- b' }
  const writeText = vi.fn(() => Promise.resolve())
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  await copyWriting(content)
  expect(writeText).toHaveBeenCalledWith('A\n\n• b\n')
  vi.stubGlobal('navigator', {})
  await expect(copyWriting(content)).rejects.toThrow('clipboard_unavailable')

  // The faked address call receives the Blob, which is how the test gets at the content of the
  // file.
  const makeAddress = vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:text')
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLElement,
  ) {
    // Checked during the click, because the link needs its file name by then.
    expect(this.getAttribute('download')).toBe('A.md')
  })
  downloadWriting(content, 'md')
  expect(click).toHaveBeenCalledOnce()
  await expect((makeAddress.mock.calls[0]![0] as Blob).text()).resolves.toBe('# A\n\n- b\n')
})
