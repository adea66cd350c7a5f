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
 * What the user sees of the browser in which a run works: nothing, unless they want to watch or the run needs them.
 * Closing a window ends the run.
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

  /** Shows or hides the work itself. */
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

  /** Opens the page on which the run got stuck; the answer puts it away. */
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
