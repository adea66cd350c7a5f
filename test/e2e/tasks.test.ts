/*
 * Checks how the task drawer follows a running application, with a desktop session and a
 * notification service started just for these tests. Both tests share one app and run in order:
 * the first opens the drawer through a notification and leaves its task running, and the second
 * stops that same task. Where `HAS_SESSION` is false, nothing is started and both tests are
 * skipped.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { launchApp, removeFolder, until } from '../../scripts/lib/app.mjs'
import { chooseNextFile } from './harness/chooseNextFile'
import { startNotificationService } from './harness/notificationService'
import type { App } from './harness/openApp'
import { HAS_SESSION, startSession } from './harness/startSession'

let folder: string
let desktop: Awaited<ReturnType<typeof startSession>>
let notifications: Awaited<ReturnType<typeof startNotificationService>>
let app: App

/**
 * Reads `app` at each call, as it is only assigned in `beforeAll`.
 */
const control: App['control'] = (what, command) => app.control(what, command)
const drawer = () => app.page.getByRole('dialog', { name: 'Все задачи' })
const card = (title: string) => drawer().getByRole('article', { name: title }).first()
const press = (title: string, name: string) => card(title).getByRole('button', { name }).click()
const says = (title: string, text: string) => card(title).getByText(text).waitFor()

beforeAll(async () => {
  if (!HAS_SESSION) return
  folder = mkdtempSync(join(tmpdir(), 'zelvora-tasks-'))
  desktop = await startSession(folder)
  notifications = await startNotificationService(desktop.env.DBUS_SESSION_BUS_ADDRESS)
  app = await launchApp({ env: desktop.env })
  await control('pace', { speed: 0 })
  await app.page.getByText('1 выполняется · 1 ждёт').waitFor()
}, 120_000)

afterAll(async () => {
  if (!HAS_SESSION) return
  // The app goes first, as it runs in the session's environment. The folder goes last, because the
  // session was started with it.
  await app.close()
  notifications.stop()
  await desktop.stop()
  await removeFolder(folder)
})

it.runIf(HAS_SESSION)('a captcha calls the user once, and the click leads to the task', async () => {
  await control('run', { ask: 'captcha' })
  await until(() => notifications.shown.length > 0, 'the notification')
  const [shown] = notifications.shown
  expect(shown).toMatchObject({
    title: 'Нужно действие · hh.ru',
    body: 'аналитик данных. Открой Zelvora и заверши действие.',
  })
  notifications.click(shown!.id)
  await says('аналитик данных', 'Ожидает решения капчи')
  await drawer().getByText('1 задача требует действия').waitFor()

  await control('run', { settle: 'done' })
  await says('аналитик данных', 'Выполняется')
  // Counted at the end, so a second notification during the captcha or by the time the task runs
  // again would show up here.
  expect(notifications.shown).toHaveLength(1)
})

it.runIf(HAS_SESSION)('stops a task, repeats it, and continues another with a new resume', async () => {
  await press('аналитик данных', 'Остановить')
  await says('аналитик данных', 'Отменена')
  // Stopping the one task lets the waiting one run, so the repeated task has to queue.
  await says('BI-аналитик', 'Выполняется')
  await press('аналитик данных', 'Повторить с прежними настройками')
  await says('аналитик данных', 'В очереди')

  const resume = join(folder, 'Резюме.pdf')
  writeFileSync(resume, 'Анна Соколова')
  await press('Product Analyst', 'Выбрать новое резюме')
  const dialog = app.page.getByRole('dialog', { name: 'Восстановить с новым резюме' })
  const confirm = dialog.getByRole('button', { name: 'Подтвердить восстановление' })
  expect(await confirm.isDisabled()).toBe(true)
  // The choice is arranged before the click on the button that asks for a file.
  await chooseNextFile(app.page, resume)
  await dialog.getByRole('button', { name: 'Выбрать файл' }).click()
  await dialog.getByText('Файл: Резюме.pdf').waitFor()
  await confirm.click()
  await dialog.waitFor({ state: 'detached' })
  await says('Product Analyst', 'Выполняется')
  await drawer().getByText('Задача восстановлена с новым резюме').waitFor()
})
