/*
 * Serves the home page with its resume form, the POST that stores the result, and a few fixed text
 * pages. The form posts back to the same path, and the handler changes the feed of the chosen
 * person in the `people` object that it was given.
 */
import { Router } from '../../shared/http'
import type { People } from '../people'
import { accountChoice, buttonForm, formValue, paragraph, sendPage } from './pages'

const PAGES = [
  /** Opens when the application is too old. */
  {
    path: '/desktop',
    title: 'Zelvora для компьютера',
    text: 'Здесь сервис отдаёт новую версию приложения. У локального сервиса её нет.',
  },
  { path: '/terms', title: 'Оферта', text: 'Здесь стоят условия сервиса. У локального сервиса их нет.' },
  {
    path: '/privacy',
    title: 'Политика конфиденциальности',
    text: 'Здесь сервис объясняет, что он хранит. Локальный сервис забывает всё, когда его останавливают.',
  },
]

/** The pages of the service's website that the application links to. On the home page, users add a resume. */
export function publicWebsite(people: People): Router {
  const router = new Router()
    .on('GET', '/', (call) => {
      const field = '<input name="resume" required placeholder="Должность" aria-label="Должность">'
      const form = buttonForm(
        '/',
        {},
        'action',
        [['add', 'Добавить резюме']],
        field + accountChoice(people.all),
      )
      return sendPage(call, 'Добавь резюме', paragraph('Учебному сервису достаточно должности.') + form)
    })
    .on('POST', '/', (call) => {
      // A missing account reads as an empty text and so becomes 0. If no person is found for the
      // number, the first one gets the resume.
      const person = people.byId(Number(formValue(call, 'account'))) ?? people.first
      // Only a file name is stored: “Аналитик” becomes “Аналитик.pdf”, and a blank title
      // “Резюме.pdf”.
      person.feed.resumeFile = `${formValue(call, 'resume').trim() || 'Резюме'}.pdf`
      return sendPage(call, 'Резюме добавлено', paragraph('Вернись в приложение.'))
    })
  for (const { path, title, text } of PAGES) {
    router.on('GET', path, (call) => sendPage(call, title, paragraph(text)))
  }
  return router
}
