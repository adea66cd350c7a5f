import { reactive, ref, shallowRef } from 'vue'
import { SidecarRequestError } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { CLIENT_VERSION } from '../../../version'
import { type LinkedInFormSnapshot, pairSnapshots } from './formSnapshots'

/** Why a report could not be sent. */
const REPORT_REFUSALS: Words = {
  auth_required: () => t('Нужно войти в аккаунт Zelvora, чтобы отправить отчёт.'),
  snapshot_not_found: () => t('Снимок недоступен: файл удалён или не читается. Ничего не отправлено.'),
  snapshot_too_large: () => t('Скриншот больше 5 МБ — отправить нельзя.'),
  network: () => t('Нет связи с сервером. Отчёт не отправлен, попробуй позже.'),
  rejected: () => t('Сервер не принял отчёт. Ничего не отправлено.'),
}

const reportError = (code = '') => wordsOf(REPORT_REFUSALS, code) ?? t('Не удалось отправить отчёт.')

/** Snapshots of LinkedIn forms on which a run failed, and the reports about them. */
export function useFormSnapshots() {
  const store = useRunStore()
  const toast = useToast()
  const latest = useLatest()

  const snapshots = shallowRef<LinkedInFormSnapshot[]>([])
  /** How many snapshots have their HTML. A screenshot alone is not enough for a diagnosis. */
  const count = ref(0)
  const dir = ref('')
  /** The name of the snapshot whose report is being sent. */
  const sending = ref('')
  /** The outcome of each report, by the snapshot's name. */
  const results = reactive(new Map<string, string>())

  async function loadLinkedinDiagnostics(): Promise<void> {
    const isCurrent = latest.begin()
    const client = await store.init()
    if (!client) return
    try {
      const listing = await client.linkedinDiagnostics()
      if (!isCurrent()) return
      const files = Array.isArray(listing.files) ? listing.files : []
      count.value = files.filter(({ name }) => name.endsWith('.html')).length
      dir.value = typeof listing.dir === 'string' ? listing.dir : ''
      snapshots.value = pairSnapshots(files)
    } catch {
      if (!isCurrent()) return
      count.value = 0
      snapshots.value = []
    }
  }

  /** Sends the screenshot only; the HTML stays on the computer. */
  async function sendLinkedinDiagnosticsReport({ stem, png }: LinkedInFormSnapshot): Promise<void> {
    if (!png || sending.value) return
    sending.value = stem
    results.delete(stem)
    try {
      const client = await store.init()
      const answer = await client?.linkedinDiagnosticsReport(png, CLIENT_VERSION)
      if (answer?.ok) {
        const sent =
          (answer.id ?? null) === null
            ? t('Отчёт отправлен')
            : t('Отчёт отправлен, № {p0}', { p0: String(answer.id) })
        results.set(stem, sent)
        toast.success(t('{p0}. Спасибо — поддержка посмотрит снимок.', { p0: sent }))
      } else {
        fail(stem, answer?.error)
      }
    } catch (error) {
      const code = error instanceof SidecarRequestError ? error.message : undefined
      fail(stem, code)
      if (code === 'snapshot_not_found') void loadLinkedinDiagnostics()
    } finally {
      sending.value = ''
    }
  }

  function fail(stem: string, code?: string): void {
    const said = reportError(code)
    results.set(stem, said)
    toast.error(said)
  }

  return reactive({
    snapshots,
    count,
    dir,
    sending,
    results,
    loadLinkedinDiagnostics,
    sendLinkedinDiagnosticsReport,
  })
}
