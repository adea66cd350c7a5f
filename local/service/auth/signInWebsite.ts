import { escapeHtml } from '../../shared/escapeHtml'
import { type Call, Router } from '../../shared/http'
import type { Person } from '../people'
import type { Service } from '../Service'
import { accountChoice, buttonForm, formValue, paragraph, redirect, sendPage } from '../website/pages'

/** A form with a choice of accounts and the buttons that approve or decline. */
function decisionForm(
  action: string,
  hidden: Record<string, string>,
  people: readonly Person[],
  inner = '',
): string {
  return buttonForm(
    action,
    hidden,
    'decision',
    [
      ['approve', 'Подтвердить вход'],
      ['decline', 'Это не я'],
    ],
    inner + accountChoice(people),
  )
}

function codeForm(userCode: string | null, people: readonly Person[]): string {
  return userCode
    ? decisionForm('/link', { user_code: userCode }, people, `<output>${escapeHtml(userCode)}</output>`)
    : decisionForm(
        '/link',
        {},
        people,
        '<input name="user_code" maxlength="12" autofocus aria-label="Код запроса">',
      )
}

/** The sidecar's port from a request, or null when it is not a valid port. */
function sidecarPort(value: string | null): number | null {
  const port = /^\d{4,5}$/.test(value ?? '') ? Number(value) : 0
  return port >= 1024 && port <= 65_535 ? port : null
}

/**
 * The browser pages of a sign-in. `/link` confirms a device code. The provider's page redirects to the sidecar's
 * `/oauth/callback`, with `code` or `error`. Tests post the same forms: `user_code`, `account` (a user id) and
 * `decision` ("approve" or "decline").
 */
export function signInWebsite(service: Service): Router {
  const { deviceCodes, people, signInCodes } = service

  /** The id of the chosen account, or null when the user declined. */
  const decision = (call: Call) => {
    if (formValue(call, 'decision') !== 'approve') return null
    return people.byId(Number(formValue(call, 'account')))?.id ?? people.first.id
  }

  return new Router()
    .on('GET', '/link', (call) =>
      sendPage(
        call,
        'Вход в приложение',
        paragraph('Сверь код с тем, что показывает приложение, и подтверди вход.') +
          codeForm(call.query.get('code'), people.all),
      ),
    )
    .on('POST', '/link', (call) => {
      const personId = decision(call)
      if (!deviceCodes.decide(formValue(call, 'user_code'), personId)) {
        return sendPage(
          call,
          'Код не подошёл',
          paragraph('Он истёк или уже использован. Начни вход заново.'),
          404,
        )
      }
      return personId === null
        ? sendPage(call, 'Вход отклонён', paragraph('Приложение доступа не получило.'))
        : sendPage(call, 'Готово', paragraph('Вернись в приложение: вход уже выполнен.'))
    })
    .on('GET', '/api/auth/yandex/login', (call) => {
      const port = sidecarPort(call.query.get('desktop_port'))
      if (!port) return sendPage(call, 'Вход не начат', paragraph('Открой эту страницу из приложения.'), 400)
      return sendPage(
        call,
        'Вход через Яндекс',
        decisionForm(call.path, { desktop_port: String(port) }, people.all),
      )
    })
    .on('POST', '/api/auth/yandex/login', (call) => {
      const port = sidecarPort(formValue(call, 'desktop_port'))
      if (!port) return sendPage(call, 'Вход не начат', paragraph('Открой эту страницу из приложения.'), 400)
      const personId = decision(call)
      const query = personId === null ? 'error=access_denied' : `code=${signInCodes.make(personId)}`
      return redirect(call, `http://127.0.0.1:${port}/oauth/callback?${query}`)
    })
}
