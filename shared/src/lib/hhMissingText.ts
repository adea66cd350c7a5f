import { ref } from 'vue'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/**
 * Whether the user has signed in to HH for applications from this computer. The desktop application sets it. The server
 * can't use that sign-in.
 */
export const hasLocalHhSignIn = ref(false)

/**
 * For a message that the server lacks an HH account: returns `usual`, or for users with a sign-in on this computer what
 * is missing all the same.
 */
export const hhMissingText = (usual: string): string =>
  hasLocalHhSignIn.value ? t('Серверу нужен отдельный вход в {p0}', { p0: HH_SITE }) : usual
