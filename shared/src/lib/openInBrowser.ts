import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { openExternalUrl } from '@shared/utils/externalLinks'

/** What this package uses of the desktop shell. Without the shell, links open as in any web page. */
interface DesktopShell {
  openExternal: (url: string) => Promise<void>
}

/** Opens a page in the system's browser. If that fails, a toast asks the user to open `name` by hand. */
export async function openInBrowser(url: string, name = url): Promise<void> {
  const { desktop } = window as { desktop?: DesktopShell }
  try {
    if (desktop) await desktop.openExternal(url)
    else if (!openExternalUrl(url)) throw new Error('refused')
  } catch {
    useToast().error(t('Не удалось открыть браузер. Открой {p0} вручную.', { p0: name }))
  }
}
