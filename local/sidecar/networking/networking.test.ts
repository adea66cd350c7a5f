/*
 * Drives the networking program by hand, without its timers: each `next()` takes one step, so a
 * test can run it to the end or abandon it between two steps. The program changes the contacts in
 * place, and the tests read the statuses from the same array, also after several runs in a row.
 * Past times are set relative to the current clock.
 */
import { expect, it } from 'vitest'
import type { NetworkingParams } from '../state/UserState'
import { type Contact, invitationsLeft } from './contacts'
import { networkingProgram, newNetworkingTally } from './networkingProgram'

const DAY_MS = 86_400_000
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()

/** Ids decide how people behave: 1 accepts, 2 loses the first message, 3 replies, 5 never accepts. */
const contact = (id: number, status: Contact['status'], fields: Partial<Contact> = {}): Contact => ({
  id,
  name: `Человек ${id}`,
  headline: '',
  profile_url: `https://www.linkedin.com/in/${id}/`,
  status,
  note: '',
  followup: '',
  bump: '',
  sequence: 'cold_recruiter',
  invited_at: null,
  accepted_at: null,
  followed_up_at: null,
  replied_at: null,
  ...fields,
})

/** Carries out a run, or its first steps, and returns its counters and how it ended. */
function run(contacts: Contact[], params: NetworkingParams, steps = Infinity) {
  const tally = newNetworkingTally()
  const program = networkingProgram(contacts, params, tally)
  let step = program.next()
  // The `next()` above counts as the first step, so `steps` = 2 leaves the program suspended at
  // its second yield.
  for (let taken = 1; !step.done && taken < steps; taken++) step = program.next()
  return { ...tally, ended: step.done ? step.value : null }
}
const statuses = (contacts: Contact[]) => contacts.map(({ status }) => status)
const SEND = { mode: 'execute', dry_run: false } as const

it('finds each person once and drafts notes that LinkedIn takes', () => {
  const contacts: Contact[] = []
  const search = { mode: 'discover', company: 'Маяк', role: 'HR', sequence: 'after_apply' } as const
  // The empty limit falls back to 10, and the title of 360 characters would make the note too long
  // if it weren't cut.
  expect(run(contacts, { ...search, vacancy_title: 'Аналитик '.repeat(40), limit: '' }).discovered).toBe(10)
  // After the first 10, only 20 people are left, fewer than the 25 asked for, hence `no_more`.
  expect(run(contacts, { ...search, limit: 25 })).toMatchObject({ discovered: 20, ended: 'no_more' })
  expect(new Set(contacts.map(({ profile_url: url }) => url)).size).toBe(30)
  expect(contacts.every(({ note }) => note.length > 50 && note.length <= 300)).toBe(true)
})

it('leads people from the invitation to the reminder, and sends nothing in a dry run', () => {
  const contacts = [
    contact(1, 'confirmed'),
    contact(2, 'followup_confirmed'),
    contact(3, 'followup_sent', { followed_up_at: daysAgo(1) }),
    contact(4, 'followup_sent', { followed_up_at: daysAgo(6) }),
    contact(5, 'sent', { invited_at: daysAgo(22) }),
    contact(7, 'bump_confirmed', { followed_up_at: daysAgo(9) }),
    contact(8, 'pending'),
  ]
  // Even a dry run looks for answers: person 3 has replied, 4 has been silent for more than 5
  // days, and 5 hasn't accepted within 21. The counter of 3 stands for 1, 2 and 7, whose messages
  // were confirmed but held back.
  const dry = run(contacts, { mode: 'execute', dry_run: true })
  expect(dry).toMatchObject({ dry_run: 3, invites_sent: 0, followups_sent: 0, bumps_sent: 0 })
  const waiting = ['confirmed', 'followup_confirmed', 'replied', 'bump_ready', 'withdrawn', 'bump_confirmed']
  expect(statuses(contacts)).toEqual([...waiting, 'pending'])
  expect(contacts[3]?.bump).not.toBe('')

  // Person 2's first message gets lost, so it isn't counted and its status stays uncertain.
  expect(run(contacts, SEND)).toMatchObject({ invites_sent: 1, followups_sent: 0, bumps_sent: 1 })
  const after = ['sent', 'followup_uncertain', 'replied', 'bump_ready', 'withdrawn', 'done', 'pending']
  expect(statuses(contacts)).toEqual(after)

  // Person 1 became `sent` in the run before, so only this run can discover the acceptance and
  // draft the follow-up.
  run(contacts, SEND)
  expect(contacts[0]).toMatchObject({
    status: 'accepted',
    followup: expect.stringContaining('спасибо') as string,
  })
})

it('leaves a message unconfirmed when the run breaks off while sending it', () => {
  const contacts = [contact(1, 'followup_confirmed')]
  // The first step opens the profile; the second is the sending itself, and the program is never
  // resumed from it.
  run(contacts, SEND, 2)
  expect(statuses(contacts)).toEqual(['followup_uncertain'])
})

it('keeps invitations back beyond the limits, which grow with a new account', () => {
  // The ids 1, 14, 27 up to 144 all leave a remainder of 1 when divided by 13, so nobody here
  // refuses invitations.
  const contacts = Array.from({ length: 12 }, (_, index) => contact(1 + index * 13, 'confirmed'))
  expect(run(contacts, SEND)).toMatchObject({ invites_sent: 10, ended: 'daily_limit' })
  expect(statuses(contacts).filter((status) => status === 'confirmed')).toHaveLength(2)
  // A day later the ten invitations no longer count for the day, and the daily limit has grown to
  // 10 + 1 × 5 = 15.
  expect(invitationsLeft(contacts, Date.now() + DAY_MS + 1)).toBe(15)
  // After four days the daily limit is at its maximum of 25, so the weekly one decides: 100 − 98 =
  // 2.
  const week = Array.from({ length: 98 }, () => contact(1, 'sent', { invited_at: daysAgo(4) }))
  expect(invitationsLeft(week)).toBe(2)
})
