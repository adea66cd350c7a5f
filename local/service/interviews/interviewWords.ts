/**
 * Supplies the texts of the interview endpoints without any model: a list of questions for a
 * vacancy, and feedback on an answer. The questions are fixed except the first, which names the
 * vacancy. The feedback comes from simple tests of the answer's text, and the same tests steer the
 * verdict, the strengths, the improvements and the sample answer, so these agree with each other.
 */
export interface Question {
  category: 'technical' | 'behavioral' | 'experience'
  question: string
  /**
   * Null for the closing question, where the candidate is the one to ask.
   */
  hint: string | null
}

/**
 * An empty employer drops the words about the company, so the first question still reads as a
 * whole sentence.
 */
export const questionsFor = (title: string, employer: string): Question[] => [
  {
    category: 'experience',
    question: `Почему вам интересна вакансия «${title}»${employer ? ` в компании ${employer}` : ''}?`,
    hint: 'Знаете ли вы, чем занимается команда, и что хотите делать сами.',
  },
  {
    category: 'experience',
    question: 'Расскажите о показателе, за который вы отвечали целиком: как вы его выбрали и что изменили?',
    hint: 'Умеете ли вы связать показатель с решением, а не только его посчитать.',
  },
  {
    category: 'technical',
    question: 'A/B-тест показал рост конверсии на 2 %, но p-value равно 0,08. Что вы скажете команде?',
    hint: 'Понимание мощности теста и честный разговор о неопределённости.',
  },
  {
    category: 'technical',
    question: 'Как бы вы нашли причину падения удержания на второй неделе?',
    hint: 'Порядок проверки догадок: данные, сегменты, продукт.',
  },
  {
    category: 'behavioral',
    question: 'Вспомните, когда менеджер не согласился с вашими выводами. Чем всё закончилось?',
    hint: 'Спокойный спор по существу и готовность пересмотреть вывод.',
  },
  { category: 'behavioral', question: 'Какой вопрос вы хотите задать нам?', hint: null },
]

const hasNumber = (answer: string) => /\d/.test(answer)
/**
 * An answer of exactly 160 characters still counts as short.
 */
const isLong = (answer: string) => answer.length > 160

/** What there is to say about an answer depends on whether it has a number in it, and on its length. */
export function feedbackOn(answer: string) {
  // Each entry is a text or false, and the false ones are filtered out below. The last test looks
  // for «я» as a separate word. It spells out the Cyrillic letters because `\b` in JavaScript
  // knows only Latin ones: «Я изменил» matches, «моя» doesn't.
  const strengths = [
    hasNumber(answer) && 'Есть цифра: видно, что изменилось',
    isLong(answer) && 'Понятно, с чего всё началось и что вы сделали',
    /(^|[^а-яё])я([^а-яё]|$)/i.test(answer) && 'Слышно, что решение было вашим',
  ]
  // The last entry has no condition, so this list is never empty.
  const improvements = [
    !hasNumber(answer) && 'Назвать, на сколько что-то изменилось',
    !isLong(answer) && 'Сказать, с чего вы начали и почему выбрали именно это',
    'Закончить тем, что вы из этого вынесли',
  ]
  // For «Я поднял конверсию на 5 %.» the verdict is the good one, with the strengths for the
  // number and for «я», and the improvements for length and for the ending. As the answer is
  // short, `better_answer` repeats it without its final point and adds the sample sentences; a
  // long answer gets null.
  return {
    verdict: hasNumber(answer)
      ? 'Хорошая история с понятным результатом.'
      : 'Мысль ясная, но ей не хватает результата.',
    strengths: strengths.filter((line) => line !== false),
    improvements: improvements.filter((line) => line !== false),
    better_answer: isLong(answer)
      ? null
      : `${answer.replace(/[.!\s]+$/, '')}. По данным за квартал стало видно, где мы теряем людей. Хватило одного изменения: за месяц показатель вырос с 61 до 68 %.`,
  }
}
