/** A LinkedIn profile as the window sends it: copied by the user, or read by the sidecar. */
export interface ProfileText {
  /** The last line before the first label. */
  headline: string
  about: string
  skills: string[]
}

const LABELS = {
  about: /^(about|о себе)[^:\n]*:/im,
  skills: /^(skills|навыки)[^:\n]*:/im,
  answers: /^(ответы мастера|wizard answers)[^:\n]*:/im,
}

/** What stands between a label and the next one. */
function part(text: string, label: keyof typeof LABELS): string {
  const found = LABELS[label].exec(text)
  if (!found) return ''
  const rest = text.slice(found.index + found[0].length)
  const ends = Object.values(LABELS).map((other) => other.exec(rest)?.index ?? rest.length)
  return rest.slice(0, Math.min(...ends)).trim()
}

export function readProfile(text: string): ProfileText {
  const starts = Object.values(LABELS).map((label) => label.exec(text)?.index ?? text.length)
  const top = text.slice(0, Math.min(...starts)).split('\n')
  return {
    headline: top.findLast((line) => line.trim())?.trim() ?? '',
    about: part(text, 'about'),
    skills: part(text, 'skills')
      .split(/[,;\n]/)
      .map((skill) => skill.trim())
      .filter(Boolean),
  }
}

/** The questions that the window asks before a rewrite, told apart by a word of either language. */
const QUESTIONS = {
  experience: /экспертиз|expertise/i,
  achievements: /достижени|achievement/i,
  stack: /стек|stack/i,
  target: /следующую роль|next role/i,
  essence: /10 (сек|sec)/i,
}

export type Answers = Partial<Record<keyof typeof QUESTIONS, string>>

/** The user's answers to the questions, as sentences. */
export function readAnswers(text: string): Answers {
  const answers: Answers = {}
  let current: keyof Answers | undefined
  for (const line of part(text, 'answers').split('\n')) {
    const question = line.endsWith('?') && Object.entries(QUESTIONS).find(([, words]) => words.test(line))
    if (question) current = question[0] as keyof Answers
    else if (current && line.trim())
      answers[current] = [answers[current], line.trim()].filter(Boolean).join(' ')
  }
  for (const [key, answer] of Object.entries(answers)) {
    answers[key as keyof Answers] = answer.replace(/[^.!?…]$/, '$&.')
  }
  return answers
}
