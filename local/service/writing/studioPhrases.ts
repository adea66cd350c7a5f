/** What the stand-in for the AI adds to the author's own facts. */
export interface Phrases {
  /**
   * Gets the cleaned topic, which may be empty. Only the first idea uses it: “Reports” gives
   * “Reports: how it started”, and an empty topic gives a title that stands on its own.
   */
  ideas: (topic: string) => { title: string; angle: string }[]
  /** An opening for each tone. */
  openings: Record<'professional' | 'personal' | 'analytical', string>
  /**
   * A fixed plan: `proposeOutline` returns it whatever the topic is, and only the title beside it
   * changes.
   */
  outline: { heading: string; points: string[] }[]
  /**
   * Headings of an article without the author's own outline, written here without the “## ” that
   * `ownStructure` adds. The one for `facts` appears only when there are at least two facts.
   */
  sections: { start: string; facts: string; lesson: string }
  beforeFacts: string
  /** In place of facts when the author has given none in this language. */
  withoutFacts: string
  /**
   * An article takes all of it, but a post takes just the first two sentences, so these must make
   * sense without the rest. The blank line inside divides it into two paragraphs.
   */
  lesson: string
  /**
   * Closes an article. The audience is empty when the author named none, or named it in another
   * language than the text's.
   */
  question: (audience: string) => string
  /** Questions that end a post. */
  endings: [string, string, string]
  /**
   * Goes with each sentence that `toCheck` picks because it contains a digit.
   */
  reasonForNumbers: string
  reasonForMissingFacts: string
  /** Words that can go without a loss. */
  fillers: RegExp
  /** Words before which a long sentence can be divided. */
  joints: RegExp
}

/**
 * In `fillers`, the lookbehind stands in for `\b`, which doesn't know Cyrillic letters: without it
 * “непросто” would lose its ending before another word. Longer phrases come before shorter ones
 * that they contain. “Это просто отчёт” becomes “Это отчёт”, while a filler with no word after it
 * stays. `joints` is used to split, so its lookahead leaves “поэтому” or “но” at the start of the
 * second piece and only the comma or semicolon goes. Its group must not capture, or `split` would
 * add the captured words to the result.
 */
const RUSSIAN: Phrases = {
  ideas: (topic) => [
    {
      title: topic ? `${topic}: с чего всё началось` : 'Решение, которое далось труднее всего',
      angle: 'Один рабочий день, один вопрос коллеги — и почему старый порядок перестал устраивать.',
    },
    {
      title: 'Что мы перестали делать — и ничего не случилось',
      angle: 'Список привычек, от которых команда отказалась, и как проверить свои.',
    },
    {
      title: 'Цифра, которая изменила разговор',
      angle: 'Как одно честное измерение заменило месяц споров.',
    },
    {
      title: 'Ошибка, за которую мне до сих пор спасибо',
      angle: 'Что пошло не так, кто это заметил и какое правило появилось после.',
    },
    {
      title: 'Три вопроса до начала проекта',
      angle: 'Практический список: что спросить у заказчика, чтобы не переделывать.',
    },
  ],
  openings: {
    professional:
      'О таких изменениях обычно рассказывают, когда всё уже получилось. Здесь — и то, что получилось, и то, что пришлось исправлять.',
    personal:
      'Несколько месяцев назад мне было бы неловко об этом писать. Теперь кажется, что молчать об этом — хуже.',
    analytical:
      'Разберём по порядку: что было до изменения, что именно поменялось и по каким признакам видно результат.',
  },
  outline: [
    {
      heading: 'С чего всё началось',
      points: ['ситуация и вопрос, на который не было ответа', 'почему привычный способ перестал работать'],
    },
    {
      heading: 'Что изменили',
      points: ['решение в одном предложении', 'кто участвовал и сколько это заняло'],
    },
    { heading: 'Что показала практика', points: ['результат в цифрах', 'что пошло не так, как ожидали'] },
    { heading: 'Вывод', points: ['что стоит попробовать читателю', 'вопрос к тем, у кого был похожий опыт'] },
  ],
  sections: { start: 'С чего всё началось', facts: 'Что показала практика', lesson: 'Что из этого следует' },
  beforeFacts: 'Если коротко, картина была такой:',
  withoutFacts:
    'Здесь не хватает вашей истории: одного случая, одной цифры и одного человека, для которого что-то изменилось. С ними текст станет вашим.',
  lesson:
    'Главный урок оказался простым. Начинать стоит не с инструмента, а с решения, которое кто-то должен принять. Если решения нет, то и лучший отчёт, и лучшая система — украшение.\n\nВторой урок — про людей. Изменение приживается, когда понятно, кто заметит, если станет хуже.',
  // The phrase supplies its own full stop after the audience, so `lowerFirst` has to take off the
  // author's.
  question: (audience) =>
    audience
      ? `Кому это может пригодиться: ${lowerFirst(audience)}. А как это устроено у вас?`
      : 'А как это устроено у вас?',
  endings: ['А у вас было так же?', 'Что бы вы сделали иначе?', 'С чего начали бы вы?'],
  reasonForNumbers: 'цифра из ваших фактов — проверьте её и то, можно ли её публиковать.',
  reasonForMissingFacts: 'добавьте свой пример: AI не придумывает факты за вас.',
  fillers:
    /(?<![а-яё])(на самом деле|в общем-то|в общем|как бы|просто|достаточно|буквально|собственно),? (?=[а-яёa-z])/giu,
  joints: /, (?=(?:при этом|поэтому|однако|зато|причём|но) )|; /u,
}

/**
 * Has the same structure as the Russian phrases, and here `\b` is enough to find whole words. “It
 * is really, just good” becomes “It is good”, because each filler takes its comma and space along.
 * Each opening must remain a single paragraph and differ from the others: `retell` recognises an
 * old opening by comparing it with whole paragraphs.
 */
const ENGLISH: Phrases = {
  ideas: (topic) => [
    {
      title: topic ? `${topic}: how it started` : 'The decision I kept putting off',
      angle: 'One working day, one question from a colleague, and why the old way no longer held.',
    },
    {
      title: 'What we stopped doing, and nothing broke',
      angle: 'A list of habits the team gave up, and how to test your own.',
    },
    {
      title: 'The number that changed the conversation',
      angle: 'How one honest measurement replaced a month of arguing.',
    },
    {
      title: 'The mistake people still thank me for',
      angle: 'What went wrong, who noticed, and the rule we have had since.',
    },
    {
      title: 'Three questions before a project starts',
      angle: 'A practical list: what to ask so that nothing has to be done twice.',
    },
  ],
  openings: {
    professional:
      'Changes like this are usually described once everything has worked out. Here is what did, and what we had to repair.',
    personal:
      'A few months ago I would have been embarrassed to write this down. By now, keeping quiet about it feels worse.',
    analytical:
      'Let us take it in order: what things looked like before, what exactly changed, and how we could tell.',
  },
  outline: [
    {
      heading: 'How it started',
      points: ['the situation, and a question without an answer', 'why the usual way stopped working'],
    },
    {
      heading: 'What we changed',
      points: ['the decision in one sentence', 'who took part and how long it took'],
    },
    { heading: 'What we learned', points: ['the result in numbers', 'what turned out differently'] },
    {
      heading: 'Conclusion',
      points: ['what a reader could try', 'a question for people who have been there'],
    },
  ],
  sections: { start: 'How it started', facts: 'What we found', lesson: 'What follows from it' },
  beforeFacts: 'In short, the picture was this:',
  withoutFacts:
    'Your story is missing here: one case, one number, and one person for whom something changed. With them, this text becomes yours.',
  lesson:
    'The main lesson was a plain one. Start with the decision that somebody has to make, not with the tool. Without a decision, the best report and the best system are decoration.\n\nThe second lesson is about people. A change lasts when it is clear who will notice if things get worse.',
  // “Team leads.” is put in as “team leads”, in the middle of the sentence.
  question: (audience) =>
    audience
      ? `Who may find this useful: ${lowerFirst(audience)}. How do you handle it?`
      : 'How do you handle it?',
  endings: ['Has this happened to you?', 'What would you have done differently?', 'Where would you begin?'],
  reasonForNumbers: 'a figure from your facts: check it, and whether you may publish it.',
  reasonForMissingFacts: 'add an example of your own: the AI doesn’t invent facts for you.',
  fillers: /\b(actually|basically|really|just|literally|quite),? (?=[a-z])/gi,
  joints: /, (?=(?:however|therefore|which means|but) )|; /,
}

/**
 * Defined after the phrases that use it, which works because they call it only when a text is
 * written, once the module has loaded.
 */
const lowerFirst = (text: string) => {
  // Removes a whole run of closing marks, so “Analysts?!” becomes “Analysts”.
  const line = text.trim().replace(/[.!?…]+$/, '')
  // An empty text stays empty, since `charAt(0)` then gives an empty string.
  return line.charAt(0).toLowerCase() + line.slice(1)
}

/**
 * Any language except “en” gets the Russian phrases, so a third language needs a case here as well
 * as its own set.
 */
export const phrasesFor = (language: string): Phrases => (language === 'en' ? ENGLISH : RUSSIAN)
