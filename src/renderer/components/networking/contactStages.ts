import type { NetworkingContact, NetworkingContactStatus, NetworkingQueueSnapshot } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'
import type { Words } from '@shared/utils/wordsOf'

/** The texts of a contact that the user can edit. */
export type MessageField = 'note' | 'followup' | 'bump'
export const MESSAGE_FIELDS: readonly MessageField[] = ['note', 'followup', 'bump']

/** The text that goes out when the user confirms one of these steps. */
export const CONFIRMED_TEXT = {
  confirmed: 'note',
  followup_confirmed: 'followup',
  bump_confirmed: 'bump',
} as const satisfies Partial<Record<NetworkingContactStatus, MessageField>>

/** The statuses at which nothing more happens. */
export const ARCHIVE_STATUS_LABELS: Words = {
  done: () => t('Завершён'),
  skipped: () => t('Пропущен'),
  failed: () => t('Не отправлено'),
  withdrawn: () => t('Инвайт отозван'),
}
export const isFinished = ({ status }: NetworkingContact) => Object.hasOwn(ARCHIVE_STATUS_LABELS, status)

export const NO_METRICS: NonNullable<NetworkingQueueSnapshot['metrics']> = {
  total: { sent: 0, accepted: 0, replied: 0, acceptance_rate: 0, reply_rate: 0 },
  by_sequence: {},
}

/** What a run does: it sends what is confirmed, and looks who has accepted or replied. */
export const EXECUTABLE: readonly NetworkingContactStatus[] = [
  'confirmed',
  'sent',
  'followup_confirmed',
  'followup_sent',
  'bump_confirmed',
]
