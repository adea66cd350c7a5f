import { text } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'

/** The job board's areas, as far as a local search needs them: id, name, and the id of the area around it. */
const AREAS: [id: number, name: string, parent?: number][] = [
  [113, 'Россия'],
  [40, 'Казахстан'],
  [16, 'Беларусь'],
  [97, 'Узбекистан'],
  [48, 'Кыргызстан'],
  [28, 'Грузия'],
  [9, 'Азербайджан'],
  [13, 'Армения'],
  [1001, 'Другие регионы'],
  [94, 'Сербия', 1001],
  [1, 'Москва', 113],
  [2, 'Санкт-Петербург', 113],
  [2019, 'Московская область', 113],
  [1438, 'Краснодарский край', 113],
  [1261, 'Свердловская область', 113],
  [1202, 'Новосибирская область', 113],
  [1624, 'Республика Татарстан', 113],
  [1679, 'Нижегородская область', 113],
  [1530, 'Ростовская область', 113],
  [1146, 'Красноярский край', 113],
  [1317, 'Пермский край', 113],
  [1342, 'Тюменская область', 113],
  [1384, 'Челябинская область', 113],
  [1913, 'Тульская область', 113],
  [1586, 'Самарская область', 113],
  [1020, 'Калининградская область', 113],
  [1716, 'Владимирская область', 113],
  [3, 'Екатеринбург', 1261],
  [4, 'Новосибирск', 1202],
  [88, 'Казань', 1624],
  [66, 'Нижний Новгород', 1679],
  [76, 'Ростов-на-Дону', 1530],
  [53, 'Краснодар', 1438],
  [237, 'Сочи', 1438],
  [54, 'Красноярск', 1146],
  [72, 'Пермь', 1317],
  [95, 'Тюмень', 1342],
  [104, 'Челябинск', 1384],
  [92, 'Тула', 1913],
  [78, 'Самара', 1586],
  [41, 'Калининград', 1020],
  [23, 'Владимир', 1716],
  [160, 'Алматы', 40],
  [159, 'Астана', 40],
  [205, 'Шымкент', 40],
  [1002, 'Минск', 16],
  [2759, 'Ташкент', 97],
  [2760, 'Бишкек', 48],
  [2758, 'Тбилиси', 28],
  [2814, 'Батуми', 28],
  [2492, 'Баку', 9],
  [177, 'Караганда', 40],
  [154, 'Актобе', 40],
  [153, 'Атырау', 40],
  [152, 'Актау', 40],
  [1003, 'Гомель', 16],
  [1006, 'Гродно', 16],
  [1007, 'Брест', 16],
  [1005, 'Витебск', 16],
  [2778, 'Самарканд', 97],
  [2781, 'Бухара', 97],
  [2779, 'Наманган', 97],
  [2782, 'Фергана', 97],
  [2796, 'Ош', 48],
  [2813, 'Кутаиси', 28],
  [2494, 'Гянджа', 9],
]

const BY_ID = new Map(AREAS.map((area) => [area[0], area]))
const MAX_SUGGESTIONS = 10

interface Node {
  id: string
  text: string
  parent?: Node
}

function withParents(id: number): Node | undefined {
  const area = BY_ID.get(id)
  return area && { id: String(id), text: area[1], parent: area[2] ? withParents(area[2]) : undefined }
}

export function areaEndpoints(): Endpoint[] {
  return [
    endpoint('GET /locations/suggest', {
      query: { text: text({ min: 2, max: 100 }) },
      answer: ({ query }) => {
        const typed = query.text.trim().toLowerCase()
        const found = AREAS.filter(
          ([, name]) =>
            name
              .toLowerCase()
              .split(/[\s-]/)
              .some((word) => word.startsWith(typed)) || name.toLowerCase().startsWith(typed),
        )
        return { items: found.slice(0, MAX_SUGGESTIONS).map(([id]) => withParents(id)) }
      },
    }),
    endpoint('GET /locations/:id', {
      answer: ({ params }) => {
        const area = BY_ID.get(Number(params.id))
        if (!area) throw refuse(404, 'area_not_found')
        return { id: String(area[0]), name: area[1] }
      },
    }),
  ]
}
