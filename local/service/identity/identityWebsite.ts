/*
 * Shows the pages on which a started link is finished, each as a GET that draws a form and a POST
 * that handles its button. For Telegram, the state lives in `telegramLinks`: the pages ask it
 * which buttons to show and pass clicks to it, which may take two rounds when accounts are merged.
 * For a provider, the form itself carries the state code from the address to the POST, which finds
 * the person by it and adds the provider to their record.
 */
import { Router } from '../../shared/http'
import type { Service } from '../Service'
import { buttonForm, formValue, paragraph, sendPage } from '../website/pages'
import type { BotButton } from './TelegramLinks'

/**
 * Keyed by what `asks` returns. In each pair, the first item is the value that `press` compares
 * and the second is the label, so a label can change freely but a value can't.
 */
const BUTTONS: Record<'start' | 'merge', [BotButton, string][]> = {
  start: [
    ['start', 'Start'],
    ['start_taken', 'Start с Telegram, привязанным к другому аккаунту'],
  ],
  merge: [
    ['merge', 'Объединить аккаунты'],
    ['cancel', 'Отмена'],
  ],
}

/**
 * The pages that open in the browser when the user links a provider or Telegram. `/telegram` stands for the bot: tests
 * post `start` (the link's token) and `button` (a `BotButton`). `/provider` stands for a sign-in provider's page.
 */
export function identityWebsite({ people, signInCodes, telegramLinks }: Service): Router {
  return new Router()
    .on('GET', '/telegram', (call) => {
      const token = call.query.get('start') ?? ''
      // `asks` only reads the link, so loading the page again leaves its state alone.
      const asked = telegramLinks.asks(token)
      if (!asked) return sendPage(call, 'Бот Zelvora', paragraph('Эта ссылка уже не действует.'), 404)
      const text =
        asked === 'start'
          ? 'Нажми Start, чтобы привязать Telegram.'
          : 'Сюда перейдут резюме, фильтры и история откликов. Отменить объединение нельзя.'
      return sendPage(
        call,
        'Бот Zelvora',
        paragraph(text) + buttonForm('/telegram', { start: token }, 'button', BUTTONS[asked]),
      )
    })
    .on('POST', '/telegram', (call) => {
      const token = formValue(call, 'start')
      // The cast checks nothing at run time. It needs no check, because a value that `press`
      // doesn't know fits none of its branches, gives false and ends in the 404.
      if (!telegramLinks.press(token, formValue(call, 'button') as BotButton)) {
        return sendPage(call, 'Бот Zelvora', paragraph('Эта ссылка уже не действует.'), 404)
      }
      // Asked again after the click, because `press` has changed the state. With a transfer,
      // `start` leads to `merge` and a second form; without one, the link is finished, this is
      // null and the closing page appears.
      const next = telegramLinks.asks(token)
      const body = next
        ? paragraph('Этот профиль уже есть в боте. Объединить его с твоим аккаунтом?') +
          buttonForm('/telegram', { start: token }, 'button', BUTTONS[next])
        : paragraph('Готово. Вернись в приложение.')
      return sendPage(call, 'Бот Zelvora', body)
    })
    .on('GET', '/provider', (call) => {
      // All query parameters become hidden fields, which is how `provider` and `state` reach the
      // POST.
      const hidden = Object.fromEntries(call.query)
      return sendPage(
        call,
        'Привязать вход',
        paragraph('Разрешить Zelvora узнавать тебя по этому аккаунту?') +
          buttonForm('/provider', hidden, 'decision', [
            ['approve', 'Разрешить'],
            ['decline', 'Отмена'],
          ]),
      )
    })
    .on('POST', '/provider', (call) => {
      // A code that yields no id becomes 0, which no person has, since ids start at 1042. The code
      // is taken before the decision is read, so declining takes it too.
      const person = people.byId(signInCodes.take(formValue(call, 'state')) ?? 0)
      const provider = formValue(call, 'provider')
      if (!person || formValue(call, 'decision') !== 'approve') {
        return sendPage(call, 'Не привязано', paragraph('Вернись в приложение и попробуй ещё раз.'))
      }
      // Keeps the list free of duplicates when the same provider is linked twice.
      if (!person.linkedProviders.includes(provider)) person.linkedProviders.push(provider)
      return sendPage(call, 'Привязано', paragraph('Вернись в приложение.'))
    })
}
