/*
 * Drafts the texts a contact can receive, all from fixed templates. The person's name picks the
 * language: a single Cyrillic letter anywhere in it gives Russian, otherwise the text is English.
 * The invitation also varies by sequence, while the follow-up and the reminder need nothing but
 * the name.
 */
import type { Contact, Sequence } from './contacts'

interface Occasion {
  name: string
  company: string
  sequence: Sequence
  /**
   * Quoted only in the `after_apply` note, which in turn leaves out the company.
   */
  vacancy: string
}

const isRussian = (name: string) => /\p{Script=Cyrillic}/u.test(name)
/**
 * Cuts at the first space, so “Anna Maria Lee” gives “Anna”; a name without spaces stays whole.
 */
const firstName = (name: string) => name.split(' ')[0]

/** Writes the note of an invitation, for which LinkedIn takes 300 characters. */
export function draftNote({ name, company, sequence, vacancy }: Occasion): string {
  const to = firstName(name)
  // A new sequence needs a text in both records: for a key missing there, the `slice` below would
  // throw.
  const note = isRussian(name)
    ? {
        cold_recruiter: `${to}, здравствуйте! Вижу, что вы подбираете людей в «${company}». Ищу новую роль, и ваша команда мне интересна. Будет здорово остаться на связи, если появится подходящая вакансия.`,
        dream_company: `${to}, здравствуйте! Давно слежу за тем, что делает «${company}», и хочу работать именно у вас. Подскажите, пожалуйста, с чего лучше начать знакомство с командой?`,
        after_apply: `${to}, здравствуйте! Мой отклик на вакансию «${vacancy}» уже у вас. С удовольствием отвечу на вопросы напрямую — опыт близок к тому, что вы описали.`,
      }
    : {
        cold_recruiter: `Hi ${to}, I see that you hire for ${company}. I’m looking for my next role, and your team caught my eye. Happy to stay in touch in case something suitable comes up.`,
        dream_company: `Hi ${to}, I’ve been following ${company} for a while and would love to work there. I’d be grateful for a hint on how best to get to know the team.`,
        after_apply: `Hi ${to}, I’ve just applied for “${vacancy}”. My experience is close to what you describe, and I’d be glad to answer any questions directly.`,
      }
  // A long company or vacancy name can push a template past the limit. The cut then simply drops
  // the end, even in mid-word.
  return note[sequence].slice(0, 300)
}

/** Writes the message to somebody who has accepted the invitation. */
export const draftFollowUp = ({ name }: Contact) =>
  isRussian(name)
    ? `${firstName(name)}, спасибо, что приняли приглашение! Подскажите, пожалуйста, планируете ли вы набор в ближайшие месяцы? Могу прислать резюме и пару коротких кейсов.`
    : `Thanks for connecting, ${firstName(name)}! Are you planning to hire in the coming months? I can send my resume and two short case studies.`

/** Writes the only reminder. */
export const draftBump = ({ name }: Contact) =>
  isRussian(name)
    ? `${firstName(name)}, коротко напомню о себе — вдруг сообщение затерялось. Если сейчас не время, ничего страшного.`
    : `${firstName(name)}, just a short reminder in case my message got buried. No worries if now isn’t the time.`
