import { Router } from '../../shared/http'
import { paragraph, sendPage } from './pages'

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

/** The pages of the service's website that the application links to. */
export function publicWebsite(): Router {
  const router = new Router()
  for (const { path, title, text } of PAGES) {
    router.on('GET', path, (call) => sendPage(call, title, paragraph(text)))
  }
  return router
}
