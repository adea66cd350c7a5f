/*
 * Checks how requests to the service word their failures and carry the token, using getDashboard
 * as the sample call.
 */
import { expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { fakeService, json } from '../../../test/ui/fakeService'
import { fakeSidecar, jwtOf } from '../../../test/ui/fakeSidecar'
import { getDashboard } from './agentApi'

// Only a string `detail` is shown as it is. A list, or a body that isn't JSON, gives the general
// text with the status.
it.each([
  ['its own words', json({ detail: 'Код не подошёл' }, 422), 'Код не подошёл'],
  ['a list of faults in the request', json({ detail: [{ msg: 'required' }] }, 422), 'Ошибка сервера (422)'],
  ['a page', new Response('<h1>Bad gateway</h1>', { status: 502 }), 'Ошибка сервера (502)'],
])('words a refusal that comes with %s', async (_, answer, message) => {
  fakeService(() => answer)
  await expect(getDashboard()).rejects.toThrow(message)
})

it('sends the token, if there is one', async () => {
  const sidecar = fakeSidecar(jwtOf('42'))
  for (const token of [jwtOf('42'), null]) {
    sidecar.hostToken = token
    await initAuth()
    await getDashboard()
  }
  // An absent header reads as null, so the second entry rules out "Bearer null".
  const sent = sidecar.calls.map(({ headers }) => headers.get('Authorization'))
  expect(sent).toEqual([`Bearer ${jwtOf('42')}`, null])
})
