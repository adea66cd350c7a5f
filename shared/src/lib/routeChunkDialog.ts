import './routeChunkDialog.css'
import { t } from '@shared/i18n'

export const OVERLAY_ID = 'yvo-route-chunk-error'
/** Marks the elements that the dialog made inert, so that closing it leaves others alone. */
export const INERT_MARK = 'data-yvo-chunk-inert'

export interface RecoveryDialog {
  /** Enables the button again after a failed attempt. */
  allowRetry(): void
  close(): void
}

/** Says that a page could not be loaded. Plain DOM, since the application's own code may be what failed. */
export function showRecoveryDialog(
  page: Document,
  actions: { retry: () => void; stay: () => void },
): RecoveryDialog {
  const view = page.defaultView ?? window
  const focused = page.activeElement

  const add = <T extends keyof HTMLElementTagNameMap>(parent: HTMLElement, tag: T, text = '') => {
    const element = page.createElement(tag)
    element.textContent = text
    parent.append(element)
    return element
  }
  const layer = page.createElement('div')
  layer.id = OVERLAY_ID
  layer.setAttribute('role', 'alertdialog')
  layer.setAttribute('aria-modal', 'true')
  layer.setAttribute('aria-labelledby', `${OVERLAY_ID}-title`)
  layer.setAttribute('aria-describedby', `${OVERLAY_ID}-description`)
  const card = add(layer, 'div')
  add(card, 'h2', t('Не удалось открыть раздел')).id = `${OVERLAY_ID}-title`
  const message = add(card, 'p')
  message.id = `${OVERLAY_ID}-description`
  // The message changes with the connection. A live region also stays usable when a dialog opens underneath.
  message.setAttribute('aria-live', 'polite')
  const retry = add(card, 'button', t('Повторить загрузку'))
  const stay = add(card, 'button', t('Остаться на странице'))

  const update = () => {
    retry.disabled = !view.navigator.onLine
    message.textContent = view.navigator.onLine
      ? t(
          'Интерфейс обновился или соединение прервалось. Можно остаться на странице и сохранить или скопировать текст. При перезагрузке несохранённые изменения могут исчезнуть.',
        )
      : t('Нет соединения — повтор заработает, когда сеть вернётся.')
  }
  /** Runs before the handlers of the page's own dialogs, which must not see these keys. */
  const onKeydown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' && event.key !== 'Tab') return
    event.stopImmediatePropagation()
    event.preventDefault()
    if (event.key === 'Escape') actions.stay()
    else if (page.activeElement === retry || retry.disabled) stay.focus()
    else retry.focus()
  }

  retry.type = stay.type = 'button'
  retry.addEventListener('click', () => {
    if (!view.navigator.onLine) return
    retry.disabled = true
    actions.retry()
  })
  stay.addEventListener('click', actions.stay)
  view.addEventListener('keydown', onKeydown, true)
  view.addEventListener('online', update)
  view.addEventListener('offline', update)

  update()
  page.body.append(layer)
  for (const element of page.body.children) {
    if (element === layer || element.hasAttribute('inert')) continue
    element.setAttribute('inert', '')
    element.setAttribute(INERT_MARK, '')
  }
  stay.focus()

  return {
    allowRetry() {
      update()
      // Disabling the button had taken the focus away.
      if (!layer.contains(page.activeElement)) retry.focus()
    },
    close() {
      layer.remove()
      for (const element of page.querySelectorAll(`[${INERT_MARK}]`)) {
        element.removeAttribute('inert')
        element.removeAttribute(INERT_MARK)
      }
      view.removeEventListener('keydown', onKeydown, true)
      view.removeEventListener('online', update)
      view.removeEventListener('offline', update)
      if (focused instanceof HTMLElement && focused.isConnected) focused.focus()
    },
  }
}
