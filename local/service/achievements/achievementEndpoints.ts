/*
 * Works out the achievements from the user's applications at each request, with the best streak as
 * the one figure kept on the person. The counts of activityOf are turned into running totals by
 * progressOf, goalsOf sets them against targets, and the endpoint decides what is unlocked.
 * Although it is a GET, the request changes state: it has the current run report and may raise
 * bestStreak.
 */
import { activityOf } from '../applications/activityOf'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'

type Goal = [name: string, desc: string, current: number, target: number]

/** Days with applications in a row. Today doesn't break the streak, since it isn't over yet. */
function streakOf(daily: readonly number[]): number {
  // For [0, 1, 2, 0, 1, 3, 0] today's zero is dropped, the last gap is at index 3 of six days, and
  // the streak is 6 - 1 - 3 = 2. Without a gap findLastIndex gives -1 and the result is the number
  // of days, so seven daily figures allow a streak of 7 at most, which the longest goal needs.
  const days = daily.at(-1) ? daily : daily.slice(0, -1)
  return days.length - 1 - days.findLastIndex((count) => count === 0)
}

/** What the user has done on all HH accounts and through the sidecar. */
function progressOf(person: Person, clock: Clock) {
  // Also adds a run that has just ended to the account's statistics.
  person.run?.report()
  const { funnel, daily } = activityOf(person.applications, clock)
  const { offer: offers, sent } = funnel
  // An application is counted only in its present stage, so the later stages are added back. With
  // 1 offer, 2 interviews and 3 invitations, invited is 6; 4 declined and 5 viewed make viewed 15.
  // A refusal counts as a view.
  const invited = offers + funnel.interview + funnel.invited
  const viewed = invited + funnel.declined + funnel.viewed
  return { applied: viewed + sent, viewed, invited, offers, streak: streakOf(daily) }
}

function goalsOf(
  { applied, viewed, invited, offers, streak }: ReturnType<typeof progressOf>,
  person: Person,
) {
  const goals: Record<string, Goal[]> = {
    Отклики: [
      ['Первый шаг', 'Отправить первый отклик', applied, 1],
      ['Сотня', 'Отправить 100 откликов', applied, 100],
      ['Марафон', 'Отправить 500 откликов', applied, 500],
      ['Тысяча дверей', 'Отправить 1000 откликов', applied, 1000],
      ['Две тысячи', 'Отправить 2000 откликов', applied, 2000],
    ],
    Ритм: [
      ['Три дня подряд', 'Откликаться три дня подряд', streak, 3],
      ['Рабочая неделя', 'Откликаться пять дней подряд', streak, 5],
      ['Неделя без пропусков', 'Откликаться семь дней подряд', streak, 7],
    ],
    'Ответы работодателей': [
      ['Вас заметили', 'Получить первый просмотр', viewed, 1],
      ['Пять приглашений', 'Получить пять приглашений на собеседование', invited, 5],
      ['Оффер', 'Получить предложение о работе', offers, 1],
    ],
    Резюме: [
      ['Взгляд со стороны', 'Пройти первую прожарку резюме', person.reviews.length, 1],
      [
        'Всё по пунктам',
        'Отметить 20 пунктов в чек-листе, по которому рекрутёры оценивают резюме',
        person.checklist.length,
        20,
      ],
    ],
  }
  return Object.entries(goals)
}

/** The user's achievements, worked out from what they have done. */
export function achievementEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /achievements', {
      answer: (_, person) => {
        const progress = progressOf(person, clock)
        // What a streak has unlocked stays unlocked after it ends.
        person.bestStreak = Math.max(person.bestStreak, progress.streak)
        // Must come after bestStreak is raised, because the unlocking below reads it.
        const groups = goalsOf(progress, person).map(([group, goals]) => ({
          name: group,
          items: goals.map(([name, desc, current, target]) => {
            // Has to match the key in goalsOf. If only one of them is renamed, the streak goals
            // become counters and lock again when the streak ends.
            const isStreak = group === 'Ритм'
            const unlocked = (isStreak ? person.bestStreak : current) >= target
            // The name doubles as the id, so names must differ across groups. A streak goal may be
            // unlocked while current is below target.
            return { id: name, name, desc, kind: isStreak ? 'streak' : 'counter', current, target, unlocked }
          }),
        }))
        const all = groups.flatMap(({ items }) => items)
        return {
          unlocked_count: all.filter(({ unlocked }) => unlocked).length,
          total_count: all.length,
          streak: progress.streak,
          groups,
        }
      },
    }),
  ]
}
