import { shallowRef } from 'vue'
import { desktopBridge } from '@/lib/desktopBridge'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import type { ResumeStatus } from '../../../bridge/channels'
import { beginInEpoch } from './storeEpoch'

/** The resume file for LinkedIn runs. The host stores one per account. */
export const resume = shallowRef<ResumeStatus | null>(null)

const changes = useLatest()
const reads = useLatest()
let isRead = () => false

/** Returns a check that stays true until the connection, the user or the chosen file changes. */
export function beginWithResume(): () => boolean {
  const [sameLink, sameFile] = [beginInEpoch(), changes.capture()]
  return () => sameLink() && sameFile()
}

/** Reads the chosen file from the host, once per connection or always with `force`. Returns false when that fails. */
export async function loadResume({ force = false } = {}): Promise<boolean> {
  if (!force && isRead()) return true
  const sameLink = beginInEpoch()
  const unchanged = beginWithResume()
  const isLatest = reads.begin()
  const take = (status: ResumeStatus | null, known: boolean) => {
    if (!unchanged() || !isLatest()) return
    resume.value = status
    isRead = known ? sameLink : () => false
  }
  try {
    take((await window.desktop?.getResume()) ?? null, true)
    return true
  } catch {
    take(null, false)
    return false
  }
}

async function change(
  choose: () => Promise<ResumeStatus | null | undefined>,
  failure: string,
): Promise<void> {
  changes.cancel()
  const isCurrent = beginWithResume()
  try {
    const status = await choose()
    if (isCurrent()) resume.value = status ?? null
    else if (status?.path !== resume.value?.path) {
      // The host has stored this choice too, for example from an older dialog that was still open.
      changes.cancel()
      await loadResume({ force: true })
    }
  } catch {
    // The host keeps the previous file and would send it, so it stays on the page.
    if (isCurrent()) useToast().error(failure)
  }
}

export const pickResume = () =>
  change(() => desktopBridge().pickResume(), t('Не удалось выбрать файл. Попробуй ещё раз.'))

export const clearResume = () =>
  change(async () => window.desktop?.clearResume(), t('Не удалось убрать файл резюме. Попробуй ещё раз.'))

export function resetResume(): void {
  changes.cancel()
  isRead = () => false
  resume.value = null
}
