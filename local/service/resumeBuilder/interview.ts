/** A question of the interview, with the part of the resume that it is about. */
export interface Question {
  /**
   * Several questions may share a field. `writeDraft` joins the answers for skills and for about,
   * but reads the experience questions by their positions 0 to 3, so those four must stay first
   * and in this order.
   */
  field: 'title' | 'salary' | 'skills' | 'about' | 'experience' | 'education'
  /**
   * Also serves as a key: a suggestion for an answer is found by comparing this text exactly with
   * the one the window sends back. Two questions with the same text would both get the first one's
   * answer.
   */
  text: string
  /**
   * Left out where the question needs no further explanation.
   */
  hint?: string
}

/** What is asked, in this order. `Profession.answers` has an answer to each. */
export const QUESTIONS: readonly Question[] = [
  {
    field: 'experience',
    text: 'Где ты работаешь сейчас?',
    hint: 'Или где это было в последний раз: компания, должность, с какого месяца.',
  },
  {
    field: 'experience',
    text: 'Чем ты там занимаешься каждый день?',
    hint: 'Как рассказываешь друзьям, без канцелярита.',
  },
  {
    field: 'experience',
    text: 'Что там изменилось благодаря тебе?',
    hint: 'Хорошо, если вспомнишь цифру: насколько быстрее, больше, дешевле.',
  },
  {
    field: 'experience',
    text: 'А до этого какая была работа?',
    hint: 'Компания, должность, с какого по какой месяц. Если это первая работа, пропусти.',
  },
  {
    field: 'skills',
    text: 'Какими инструментами ты пользуешься каждую неделю?',
    hint: 'Программы, языки, приборы — через запятую.',
  },
  {
    field: 'education',
    text: 'Какое у тебя образование?',
    hint: 'Где, на кого, в каком году выпуск. Курсы тоже считаются.',
  },
  { field: 'salary', text: 'На какую зарплату рассчитываешь?', hint: 'На руки в месяц, в рублях.' },
  { field: 'about', text: 'Какие задачи нравятся тебе больше всего?' },
  {
    field: 'about',
    text: 'Что о работе с тобой говорят коллеги?',
    hint: 'Хватит одного примера.',
  },
  {
    field: 'title',
    text: 'Как назвать должность в резюме?',
    hint: 'По этим словам тебя найдут рекрутёры.',
  },
]
