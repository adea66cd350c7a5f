/*
 * Writes variants of a LinkedIn section by filling fixed sentences. `rewriteSection` reads the
 * user's answers from the profile text, puts the tools in order of importance and hands both to
 * the function for the section. Where an answer is missing, a default takes its place or the part
 * is left out, so the result is never empty.
 */
import { KEYWORDS, roleIn } from './audit'
import { type Answers, readAnswers, readProfile } from './profileText'

const OTHER_SKILLS = ['Статистика', 'Визуализация данных', 'dbt', 'Airflow', 'Исследования пользователей']

/**
 * Skips undefined and empty parts, so a missing answer leaves no doubled separator.
 */
const list = (parts: (string | undefined)[], between: string) => parts.filter(Boolean).join(between)
/** Without the point at its end, for use within a sentence. */
const phrase = (sentence = '') => sentence.replace(/\.$/, '')

/**
 * The variants take three, four and all of the tools, so the order of `tools` decides what shows
 * in the short ones.
 */
function headlines(role: string, tools: string[], { target, essence }: Answers): string[] {
  return [
    `${role} · ${tools.slice(0, 3).join(', ')} · решения по данным, а не по привычке`,
    `${role} | ${tools.slice(0, 4).join(' | ')} | ищу продуктовую команду`,
    list(
      [
        role,
        phrase(essence) || 'от первого вопроса до отчёта, который открывают каждое утро',
        phrase(target),
        tools.join(', '),
      ],
      ' · ',
    ),
  ]
}

function abouts(tools: string[], answers: Answers): string[] {
  // The first variant uses all five answers. The second takes one: the achievements, or else the
  // experience, or else a default.
  const { experience, achievements, stack, target, essence } = answers
  return [
    list(
      [
        essence ?? 'Помогаю продуктовым командам решать по данным, а не по привычке.',
        experience ??
          'В «Тёплом Стеке» веду витрины данных, на которых держатся решения продукта. До этого — прогноз оттока клиентов в «Мост Телекоме».',
        achievements,
        list([`Мои инструменты за 6 лет: ${tools.slice(0, 6).join(', ')}.`, stack], ' '),
        target && `Куда иду: ${target}`,
      ],
      '\n\n',
    ),
    list(
      [
        `6 лет в аналитике: ${tools.slice(0, 4).join(', ')}.`,
        achievements ?? experience ?? 'Люблю понятные метрики, честные эксперименты и короткие отчёты.',
        'Напиши мне, если в команде спорят о цифрах: с этого я обычно и начинаю.',
      ],
      '\n\n',
    ),
  ]
}

function positions(tools: string[], { experience, achievements, stack }: Answers): string[] {
  // `phrase` turns a missing stack into an empty string, which is why `||` and not `??` leads to
  // the first five tools.
  const lines = [
    achievements ?? 'Витрины данных, на которых работают отчёты всего продукта',
    experience ?? 'A/B-тесты от гипотезы до решения, с объяснением результата команде',
    `Инструменты: ${phrase(stack) || tools.slice(0, 5).join(', ')}`,
  ]
  // Answers arrive with a mark at their end. `phrase` removes a final point, since otherwise
  // joining with `. ` would double it.
  return [
    lines.map((line) => `— ${phrase(line)}`).join('\n'),
    `Отвечаю за данные продукта: от события в приложении до цифры на встрече.\n\n${lines.map(phrase).join('. ')}.`,
  ]
}

/** Variants of one section, written from the profile, the user's answers and the words that it should contain. */
export function rewriteSection(section: string, profileText: string, keywords: string[]): string[] {
  const answers = readAnswers(profileText)
  // A set keeps the first place of each word, so the requested keywords lead and survive the cuts
  // to three or four. Tableau and SQL as keywords give Tableau, SQL, Python, A/B-тесты and so on.
  // Words that differ in case count as different.
  const tools = [...new Set([...keywords, ...KEYWORDS])]
  if (section === 'headline') return headlines(roleIn(readProfile(profileText).headline), tools, answers)
  if (section === 'about') return abouts(tools, answers)
  if (section === 'experience') return positions(tools, answers)
  // Reached for `skills`. Here each item is one skill to add, not a whole version of the section.
  return [...tools, ...OTHER_SKILLS]
}
