/*
 * Checks the list of form snapshots that failed runs left behind, and the reports sent about them.
 * The fake sidecar lists the files in `names`, so a test sets them before it opens or reloads the
 * list. `open` returns helpers that read the rows and press a row's button.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { resetRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { fakeSidecar, refusal } from '../../../../test/ui/fakeSidecar'
import LinkedInDiagnostics from './LinkedInDiagnostics.vue'

let sidecar: ReturnType<typeof fakeSidecar>
let names: string[]

beforeEach(async () => {
  sidecar = fakeSidecar()
  sidecar.on['GET /linkedin/diagnostics'] = () => ({
    files: names.map((name) => ({ name })),
    dir: '/data/forms',
  })
  await initAuth()
})
afterEach(() => resetRunStore())

async function open() {
  const list = mount(LinkedInDiagnostics)
  await flushPromises()
  // Each row becomes its name, its status text and whether its report can be sent.
  const rows = () =>
    list
      .findAll('li')
      .map((row) => [
        row.get('code').text(),
        row.get('[role=status]').text(),
        row.get('button').attributes('disabled') === undefined,
      ])
  const send = async (row = 0) => {
    await list.findAll('button')[row]!.trigger('click')
    await flushPromises()
  }
  return { list, rows, send }
}

it('pairs the files by name, and shows nothing while no page was kept', async () => {
  // The name is cut at the last dot, so "a.b.png" belongs to "a.b". "README" has no dot and
  // ".html" nothing before it, so both are skipped.
  names = ['a.b.png', 'a.b.html', 'c.html', 'd.png', 'README', '.html']
  const { list, rows } = await open()
  expect(rows()).toEqual([
    ['a.b', '', true],
    ['c', 'без скриншота', false],
    ['d', '', true],
  ])
  // A screenshot without any HTML file doesn't count as a kept page, so the whole list disappears.
  names = ['d.png']
  await list.vm.reload()
  expect(list.text()).toBe('')
})

it('sends the picture alone, and tells what came of it', async () => {
  names = ['a.png', 'a.html', 'b.png', 'b.html']
  const { rows, send } = await open()
  // A success, a refusal inside a normal answer and a failed request. Once they are used up, each
  // report gets a 404.
  const answers = [{ ok: true, id: 17 }, { ok: false, error: 'network' }, refusal(413, 'snapshot_too_large')]
  sidecar.on['POST /linkedin/diagnostics/report'] = () =>
    answers.shift() ?? refusal(404, 'snapshot_not_found')
  const results = []
  for (let count = 0; count < 3; count++) {
    await send()
    results.push(rows()[0]?.[1])
  }
  expect(results).toEqual([
    'Отчёт отправлен, № 17',
    'Нет связи с сервером. Отчёт не отправлен, попробуй позже.',
    'Скриншот больше 5 МБ — отправить нельзя.',
  ])
  expect(sidecar.sent('POST /linkedin/diagnostics/report')[0]).toMatchObject({ name: 'a.png' })

  // The missing snapshot makes the list load again, and its row goes together with the status.
  // Only the toast can still tell the reason.
  names = ['b.png', 'b.html']
  await send()
  expect(rows()).toEqual([['b', '', true]])
  expect(useToastState().toasts.value.at(-1)?.message).toContain('Снимок недоступен')
})
