import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { desktopBridge } from './desktopBridge'

/** Opens a page in the system's browser. When that fails, the user is told which one to open: `name`, or the address. */
export async function openInBrowser(url: string, name = url): Promise<void> {
  try {
    await desktopBridge().openExternal(url)
  } catch {
    useToast().error(t('Не удалось открыть браузер. Открой {p0} вручную.', { p0: name }))
  }
}
