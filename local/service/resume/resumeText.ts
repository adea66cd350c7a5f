import type { HhAccount, Resume } from '../accounts/HhAccounts'

/** The parts of a resume on HH that a review can change, besides the title. */
export interface ResumeText {
  skills: string[]
  about: string
  /** The description of each job, the latest first. */
  experience: string[]
}

/** Parts of a resume as the client sends and reads them. A missing part, or a job that is null, stays as it is. */
export interface Sections {
  title?: string
  skills?: string[]
  about?: string
  experience?: ({ description: string } | null)[]
}

/** What an AI says about a resume. */
export interface Advice {
  /** The review, in its light markup. */
  review: string
  /** What it says about its proposals. */
  comments: string
  /** The proposals, and another version of them for whoever asks again. */
  plans: [Sections, Sections]
}

/** For resumes about which the scenario says nothing but the title. */
const PLAIN_TEXT: ResumeText = {
  skills: ['Excel', 'Word', 'Работа в команде', 'Ответственность'],
  about: 'Ответственность и коммуникабельность. Быстро учусь новому. Ищу работу в стабильной компании.',
  experience: ['Выполнение задач руководителя.\nВедение документации.\nВзаимодействие с другими отделами.'],
}

const textOf = ({ text }: Resume): ResumeText => text ?? PLAIN_TEXT

export function sectionsOf(resume: Resume): Required<Sections> {
  const { skills, about, experience } = textOf(resume)
  return {
    title: resume.title,
    skills,
    about,
    experience: experience.map((description) => ({ description })),
  }
}

/** The whole resume as plain text. */
export function wholeText(resume: Resume): string {
  const { skills, about, experience } = textOf(resume)
  return [resume.title, about, ...experience, skills.join(', ')].join('\n\n')
}

const idOf = (url: string) => /\/resume\/([^/?#]*)/.exec(url)?.[1]

/** The account's resume with this address; without an address, its first one. */
export function findResume(account: HhAccount | null, url: string | null): Resume | undefined {
  if (!account?.valid || account.resumesBlocked) return undefined
  return url ? account.resumes.find((resume) => idOf(resume.url) === idOf(url)) : account.resumes[0]
}

/** Writes sections to a resume. */
export function rewrite(resume: Resume, { title, skills, about, experience }: Sections): void {
  const old = textOf(resume)
  resume.title = title ?? resume.title
  resume.text = {
    skills: skills ?? old.skills,
    about: about ?? old.about,
    experience: old.experience.map((description, index) => experience?.[index]?.description ?? description),
  }
}
