/*
 * Checks how proposed resume texts are narrowed down to what is written to HH: first to those that
 * differ from the known ones, then to those that are ticked and not blank. Jobs are matched by
 * index, so null holds the place of a job that stays as it is.
 */
import { expect, it } from 'vitest'
import type { ResumeSections } from '@shared/api'
import { changesOf, chosenSections, countSections, skillsIn, type Ticks } from './planChanges'

const jobs = (...texts: (string | null)[]): ResumeSections => ({
  experience: texts.map((description) => (description === null ? null : { description })),
})

// The two rows with repeated skills need different checks: one has equal lengths but sets of 1 and
// 2 skills, the other equal sets but lengths 1 and 2.
it.each<[string, ResumeSections, ResumeSections | null, ResumeSections]>([
  ['blanks at the ends', { title: ' Go ' }, { title: 'Go' }, {}],
  ['a title that HH lacks', { title: 'Go' }, {}, { title: 'Go' }],
  ['an emptied section', { about: '' }, { about: 'Я' }, { about: '' }],
  ['skills in another order', { skills: ['Excel', 'Figma'] }, { skills: ['Figma ', 'Excel'] }, {}],
  [
    'a repeated skill',
    { skills: ['Excel', 'Excel'] },
    { skills: ['Excel', 'Figma'] },
    { skills: ['Excel', 'Excel'] },
  ],
  ['one skill less', { skills: ['Excel'] }, { skills: ['Excel', 'Excel'] }, { skills: ['Excel'] }],
  ['jobs as they are', jobs(null, 'X'), jobs('A', 'X'), {}],
  ['one of three jobs', jobs('A', 'новое', null), jobs('A', 'B', 'C'), jobs(null, 'новое', null)],
  ['nothing known of HH', { title: 'Go' }, null, { title: 'Go' }],
])('finds what would change on HH: %s', (_, proposed, previous, changes) => {
  expect(changesOf(proposed, previous)).toEqual(changes)
})

it('sends what is ticked and not empty, each job in its place', () => {
  const ticks: Ticks = { title: true, skills: true, about: false, experienceIdx: new Set([1, 2]) }
  // The title is blank despite its tick, and job 2 is empty. Jobs 0 and 3 have texts but no tick.
  // That leaves the skills and job 1, hence the count of 2.
  const changes = { title: ' ', skills: [' Go ', ''], about: 'Я', ...jobs('A', ' B ', '', 'D') }
  const chosen = chosenSections(changes, ticks)
  expect(chosen).toEqual({ skills: ['Go'], ...jobs(null, 'B', null, null) })
  expect(countSections(chosen)).toBe(2)
})

it('reads skills between commas and line breaks, each once', () => {
  expect(skillsIn('Excel, Figma,\nExcel , ,Jira')).toEqual(['Excel', 'Figma', 'Jira'])
})
