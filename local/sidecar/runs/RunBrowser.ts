import type { BoardWindow, BoardWindows } from '../boards/BoardWindows'
import type { Need, Run } from './Run'

const SHOWN_LINES = 8

const HELP: Record<Need, { title: string; text: string; button: string }> = {
  captcha: {
    title: 'Проверка',
    text: 'Площадка просит подтвердить, что откликается человек.',
    button: 'Я не робот',
  },
  manual_submit: {
    title: 'Форма работодателя',
    text: 'Анкета заполнена. Проверь её и отправь сам.',
    button: 'Submit',
  },
}

/**
 * The windows in which the user sees a run's browser: only if they want to watch, or when the run needs their help.
 * Closing a window stops the run.
 */
export class RunBrowser {
  readonly #windows: BoardWindows
  readonly #title: string
  readonly #lines: string[] = []
  #watched: BoardWindow | null = null

  constructor(windows: BoardWindows, title: string) {
    this.#windows = windows
    this.#title = title
  }

  write(line: string): void {
    this.#lines.push(line)
  }

  /** Opens or closes the window in which the user watches the run. */
  show(visible: boolean, run: Run): void {
    if (!visible) {
      this.#watched?.close()
      this.#watched = null
      return
    }
    this.#watched ??= this.#windows.open({
      title: this.#title,
      page: () => ({ text: this.#lines.slice(-SHOWN_LINES).join('\n'), refreshes: true }),
      onClosed: () => run.stop('browser_closed'),
    })
  }

  /** Opens a window in which the user helps the run. Returns a function that closes it. */
  ask(need: Need, run: Run): () => void {
    const { title, text, button } = HELP[need]
    const window = this.#windows.open({
      title,
      page: { text, buttons: [{ value: 'done', label: button }] },
      onSubmit: () => {
        run.settle('done')
        return { text: 'Готово, отклики продолжаются.' }
      },
      onClosed: () => run.settle('closed'),
    })
    return () => window.close()
  }
}
