/*
 * Answers questions about places from one fixed table, in which each area can point to the area
 * around it. `isWithin` climbs these links to test whether a place lies in an area. The endpoints
 * suggest areas for typed text, with their chain of parents, and look up one area by its id. Ids
 * are numbers in the table but strings in answers and in `isWithin`.
 */
import { text } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'

/**
 * Some of the job board's areas: id, name, English name (users can search by either), and the id of the surrounding
 * area.
 */
const AREAS: [id: number, name: string, english: string, parent?: number][] = [
  [113, 'Россия', 'Russia'],
  [40, 'Казахстан', 'Kazakhstan'],
  [16, 'Беларусь', 'Belarus'],
  [97, 'Узбекистан', 'Uzbekistan'],
  [48, 'Кыргызстан', 'Kyrgyzstan'],
  [28, 'Грузия', 'Georgia'],
  [9, 'Азербайджан', 'Azerbaijan'],
  [13, 'Армения', 'Armenia'],
  [1001, 'Другие регионы', 'Other regions'],
  [94, 'Сербия', 'Serbia', 1001],
  [1, 'Москва', 'Moscow', 113],
  [2, 'Санкт-Петербург', 'Saint Petersburg', 113],
  [2019, 'Московская область', 'Moscow Region', 113],
  [1438, 'Краснодарский край', 'Krasnodar Region', 113],
  [1261, 'Свердловская область', 'Sverdlovsk Region', 113],
  [1202, 'Новосибирская область', 'Novosibirsk Region', 113],
  [1624, 'Республика Татарстан', 'Tatarstan', 113],
  [1679, 'Нижегородская область', 'Nizhny Novgorod Region', 113],
  [1530, 'Ростовская область', 'Rostov Region', 113],
  [1146, 'Красноярский край', 'Krasnoyarsk Region', 113],
  [1317, 'Пермский край', 'Perm Region', 113],
  [1342, 'Тюменская область', 'Tyumen Region', 113],
  [1384, 'Челябинская область', 'Chelyabinsk Region', 113],
  [1913, 'Тульская область', 'Tula Region', 113],
  [1586, 'Самарская область', 'Samara Region', 113],
  [1020, 'Калининградская область', 'Kaliningrad Region', 113],
  [1716, 'Владимирская область', 'Vladimir Region', 113],
  [3, 'Екатеринбург', 'Yekaterinburg', 1261],
  [4, 'Новосибирск', 'Novosibirsk', 1202],
  [88, 'Казань', 'Kazan', 1624],
  [66, 'Нижний Новгород', 'Nizhny Novgorod', 1679],
  [76, 'Ростов-на-Дону', 'Rostov-on-Don', 1530],
  [53, 'Краснодар', 'Krasnodar', 1438],
  [237, 'Сочи', 'Sochi', 1438],
  [54, 'Красноярск', 'Krasnoyarsk', 1146],
  [72, 'Пермь', 'Perm', 1317],
  [95, 'Тюмень', 'Tyumen', 1342],
  [104, 'Челябинск', 'Chelyabinsk', 1384],
  [92, 'Тула', 'Tula', 1913],
  [78, 'Самара', 'Samara', 1586],
  [41, 'Калининград', 'Kaliningrad', 1020],
  [23, 'Владимир', 'Vladimir', 1716],
  [160, 'Алматы', 'Almaty', 40],
  [159, 'Астана', 'Astana', 40],
  [205, 'Шымкент', 'Shymkent', 40],
  [1002, 'Минск', 'Minsk', 16],
  [2759, 'Ташкент', 'Tashkent', 97],
  [2760, 'Бишкек', 'Bishkek', 48],
  [2758, 'Тбилиси', 'Tbilisi', 28],
  [2814, 'Батуми', 'Batumi', 28],
  [2492, 'Баку', 'Baku', 9],
  [177, 'Караганда', 'Karaganda', 40],
  [154, 'Актобе', 'Aktobe', 40],
  [153, 'Атырау', 'Atyrau', 40],
  [152, 'Актау', 'Aktau', 40],
  [1003, 'Гомель', 'Gomel', 16],
  [1006, 'Гродно', 'Grodno', 16],
  [1007, 'Брест', 'Brest', 16],
  [1005, 'Витебск', 'Vitebsk', 16],
  [2778, 'Самарканд', 'Samarkand', 97],
  [2781, 'Бухара', 'Bukhara', 97],
  [2779, 'Наманган', 'Namangan', 97],
  [2782, 'Фергана', 'Fergana', 97],
  [2796, 'Ош', 'Osh', 48],
  [2813, 'Кутаиси', 'Kutaisi', 28],
  [2494, 'Гянджа', 'Ganja', 9],
]

/**
 * Parent links are followed through this map, so a parent id needs a row of its own in the table.
 * With a missing parent the climb ends early.
 */
const BY_ID = new Map(AREAS.map((area) => [area[0], area]))
const MAX_SUGGESTIONS = 10

/**
 * A suggested area with its surroundings nested inside it: Сочи holds Краснодарский край, which
 * holds Россия.
 */
interface Node {
  id: string
  text: string
  parent?: Node
}

/** Whether a city or a country lies in the area with this id, or is it. */
export function isWithin(place: string, id: string): boolean {
  // Only the exact Russian name matches. An unknown place leaves `area` undefined, and the result
  // is false.
  let area = AREAS.find(([, name]) => name === place)
  // For Сочи and id "113" the loop goes 237, 1438, 113 and stops there, so the result is true. For
  // id "40" it climbs past 113, which has no parent, and ends with undefined. A cycle among the
  // parents would keep it from ending.
  while (area && String(area[0]) !== id) area = area[3] ? BY_ID.get(area[3]) : undefined
  return area !== undefined
}

/**
 * Calls itself for each parent until it reaches an area without one, so it also relies on the
 * parents having no cycle.
 */
function withParents(id: number): Node | undefined {
  const area = BY_ID.get(id)
  return area && { id: String(id), text: area[1], parent: area[3] ? withParents(area[3]) : undefined }
}

/** Whether the typed text is the beginning of the name or of a later word in it. */
const startsAnyWord = (name: string, typed: string) =>
  ` ${name.toLowerCase().replaceAll('-', ' ')}`.includes(` ${typed.replaceAll('-', ' ')}`)

export function areaEndpoints(): Endpoint[] {
  return [
    endpoint('GET /locations/suggest', {
      query: { text: text({ min: 2, max: 100 }) },
      answer: ({ query }) => {
        // `startsAnyWord` lowers the case of the name only, so the typed text has to be in lower
        // case already.
        const typed = query.text.trim().toLowerCase()
        // Hyphens count as spaces, so "дону" finds Ростов-на-Дону. A match in the middle of a word
        // doesn't count: "сков" doesn't find Москва.
        const found = AREAS.filter(
          ([, name, english]) => startsAnyWord(name, typed) || startsAnyWord(english, typed),
        )
        // When more than ten areas match, the table's order decides which stay, so moving rows can
        // change the suggestions.
        return { items: found.slice(0, MAX_SUGGESTIONS).map(([id]) => withParents(id)) }
      },
    }),
    endpoint('GET /locations/:id', {
      answer: ({ params }) => {
        // An id that isn't a number becomes NaN, which the map doesn't hold, so it ends in the
        // same 404.
        const area = BY_ID.get(Number(params.id))
        if (!area) throw refuse(404, 'area_not_found')
        return { id: String(area[0]), name: area[1] }
      },
    }),
  ]
}
