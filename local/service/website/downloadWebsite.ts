import { Router } from '../../shared/http'
import { paragraph, sendPage } from './pages'

/** The download page, which opens when the application is too old. */
export function downloadWebsite(): Router {
  return new Router().on('GET', '/desktop', (call) =>
    sendPage(
      call,
      'Zelvora для компьютера',
      paragraph('Здесь сервис отдаёт новую версию приложения. У локального сервиса её нет.'),
    ),
  )
}
