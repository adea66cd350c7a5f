import type { BoardWindows } from '../boards/BoardWindows'
import type { Need, Run } from './Run'

const PAGE: Record<Need, { title: string; text: string; button: string }> = {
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

/** Shows the board's page on which a run got stuck; closing the window ends the run. The answer puts it away. */
export function openHelpWindow(windows: BoardWindows, run: Run, need: Need): () => void {
  const { title, text, button } = PAGE[need]
  const window = windows.open({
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
