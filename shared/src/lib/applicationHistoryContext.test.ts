/*
 * Checks how a slice of the history is read from an address and compared with the slice that the
 * server says it applied. Bad values are reported and left out without discarding valid ones.
 */
import { expect, it } from 'vitest'
import type { LocationQuery } from 'vue-router'
import { readApplicationHistoryContext, sliceMismatch } from './applicationHistoryContext'

const AS_OF = '2026-01-02T10:00:00+03:00'

it.each([
  [{}, {}],
  // Written without "=".
  [{ period: null }, {}],
  [
    { period: '7d', as_of: AS_OF, session_id: '0', owner_id: '007' },
    { period: '7d', as_of: AS_OF, session_id: 0, owner_id: 7 },
  ],
])('reads the slice %o', (query, context) => {
  expect(readApplicationHistoryContext(query)).toEqual({ context, invalid: false })
})

// An empty period is refused, though one without a value counts as absent. Times need an offset
// with a colon or "Z". The last id is 2^53, one above the largest safe integer.
it.each<LocationQuery>([
  { period: '30d' },
  { period: '' },
  { period: ['7d', '7d'] },
  { as_of: '2026-01-02T10:00:00' },
  { as_of: '2026-01-02T10:00:00+0300' },
  { as_of: 'todayZ' },
  { session_id: '-3' },
  { owner_id: '0' },
  { owner_id: '1.5' },
  { owner_id: '9007199254740992' },
])('refuses %o, and keeps what is valid beside it', (query) => {
  // Ids that a case doesn't give are filled with 7, to show that they survive beside the bad
  // value.
  const given = { ...query, session_id: query.session_id ?? '7', owner_id: query.owner_id ?? '7' }
  const { context, invalid } = readApplicationHistoryContext(given)
  expect(invalid).toBe(true)
  expect(context).toEqual({
    ...(!query.session_id && { session_id: 7 }),
    ...(!query.owner_id && { owner_id: 7 }),
  })
})

it('accepts the slice that was asked for, however its time is written', () => {
  // 07:00 UTC is the same instant as 10:00 at +03:00, so the times must be compared as instants,
  // not as strings.
  const applied = { period: '7d', as_of: '2026-01-02T07:00:00Z', session_id: 0, owner_id: 7 } as const
  expect(sliceMismatch({ as_of: AS_OF, session_id: 0 }, applied)).toBe('')
  expect(sliceMismatch({ as_of: AS_OF }, null)).toContain('Не удалось подтвердить срез')
  for (const other of [{ period: '24h' }, { as_of: '2026-01-02T07:00:01Z' }, { session_id: 1 }] as const)
    expect(sliceMismatch(other, applied)).toContain('Срез истории изменился')
})
