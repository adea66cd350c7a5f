/*
 * Hands a user's resume to the service, either as a chosen file or by having the service fetch it
 * from the job site, and exposes the progress as reactive state. Both ways run through `take`,
 * which sends the request, awaits `onDone` and turns a failure of either into the text in
 * `status`. `busy` doubles as the lock: `upload` and `loadFromHh` check it before they call
 * `take`, which doesn't check it itself.
 */
import { reactive, ref } from 'vue'
import { api, ApiError } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { hhMissingText } from '@shared/lib/hhMissingText'

const MAX_FILE_BYTES = 5 * 1024 * 1024

/** The ways in which a user without a resume gives the service one. `onDone` then loads the recommendations. */
export function useResumeSupply(onDone: () => Promise<void>) {
  const busy = ref<'file' | 'hh' | null>(null)
  const status = ref('')
  const failed = ref(false)
  const lacksAccount = ref(false)

  async function take(kind: 'file' | 'hh', start: string, send: () => Promise<unknown>, fallback: string) {
    busy.value = kind
    status.value = start
    failed.value = lacksAccount.value = false
    try {
      await send()
      status.value = t('Готово! Подбираю вакансии…')
      // Awaited inside the `try`, so `busy` stays set until the callback has finished, and its
      // failure is shown with the same fallback as a failed request.
      await onDone()
      status.value = ''
    } catch (failure) {
      lacksAccount.value = failure instanceof ApiError && failure.code === 'no_active_session'
      const text = failureText(failure, fallback)
      status.value = lacksAccount.value ? hhMissingText(text) : text
      failed.value = true
    } finally {
      busy.value = null
    }
  }

  async function upload(event: Event): Promise<void> {
    const input = event.target as HTMLInputElement
    const [file] = input.files ?? []
    if (file && !busy.value) {
      // A file of exactly 5,242,880 bytes still passes.
      if (file.size > MAX_FILE_BYTES) {
        status.value = t('Файл больше 5 МБ — уменьшите или экспортируйте в PDF.')
        failed.value = true
      } else {
        await take('file', t('Загружаю…'), () => api.uploadResumeFile(file), t('Не удалось загрузить'))
      }
    }
    // So that the same file can be chosen again.
    input.value = ''
  }

  async function loadFromHh(): Promise<void> {
    if (busy.value) return
    await take(
      'hh',
      t('Тяну резюме с {p0}, это занимает до 30 секунд…', { p0: HH_SITE }),
      () => api.refreshResumeFromHH(),
      t('HH не ответил. Попробуй загрузить PDF напрямую.'),
    )
  }

  return reactive({ busy, status, failed, lacksAccount, upload, loadFromHh })
}
