import type { LinkedInEducation, LinkedInLanguage, LinkedInPosition } from '@shared/api'

const joined = (parts: string[], between: string) => parts.filter(Boolean).join(between)

/** The texts of profile entries, as the user can copy them into LinkedIn's forms. */
export const experienceBlock = ({ title, company, period, location, description }: LinkedInPosition) =>
  joined([joined([title, company], ' — '), joined([period, location], ' · '), description], '\n')

export const educationBlock = ({ school, degree, field, period }: LinkedInEducation) =>
  joined([school, joined([degree, field], ', '), period], '\n')

export const languageLine = (languages: LinkedInLanguage[]) =>
  languages.map(({ name, level }) => joined([name, level], ' — ')).join('; ')
