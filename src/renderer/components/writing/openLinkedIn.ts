import { desktopBridge } from '@/lib/desktopBridge'

/** Opens a page of LinkedIn in the system's browser. Returns an error message, or an empty text. */
export async function openLinkedIn(url: string | null | undefined): Promise<string> {
  try {
    await desktopBridge().openExternal(url ?? '')
    return ''
  } catch {
    return 'Не удалось открыть браузер. Откройте LinkedIn вручную.'
  }
}
