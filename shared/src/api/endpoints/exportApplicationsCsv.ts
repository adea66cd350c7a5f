import { ApiError } from '@shared/api/ApiError'
import { apiBase, handle401 } from '@shared/api/config'
import { localizeNetworkError, readErrorAnswer, serviceHeaders } from '@shared/api/request'
import { t } from '@shared/i18n'
import { retryAfterSeconds, tooManyRequestsMessage } from '@shared/lib/errorDetail'
import { saveFile } from '@shared/utils/saveFile'

/** Saves the whole history as "applications.csv". There is no time limit, because a long history takes a while. */
export async function exportApplicationsCsv(): Promise<void> {
  const headers = serviceHeaders()
  try {
    const response = await fetch(`${apiBase()}/applications/export`, { headers })
    if (!response.ok) throw await exportError(response, headers.get('Authorization') ?? '')
    saveFile(await response.blob(), 'applications.csv')
  } catch (error) {
    throw localizeNetworkError(error)
  }
}

async function exportError(response: Response, auth: string): Promise<unknown> {
  const { status } = response
  const { detail } = await readErrorAnswer(response)
  if (status === 401) return handle401(detail?.message ?? '', auth)
  const retryAfter = retryAfterSeconds(response.headers.get('Retry-After'))
  const silent =
    status === 429
      ? tooManyRequestsMessage(retryAfter)
      : t('Не удалось выгрузить историю откликов. Попробуй ещё раз через минуту.')
  return new ApiError(detail?.message || silent, { status, retryAfter, code: detail?.code })
}
