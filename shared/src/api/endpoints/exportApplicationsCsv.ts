/*
 * Downloads the history with its own `fetch` and hands it to the user as a file. The body is read
 * chunk by chunk, because each chunk restarts the standstill timer. The file is saved only after
 * the last chunk, so a broken download leaves no partial file. Failures from any step pass through
 * one `catch`, and the timer link is released either way.
 */
import { ApiError } from '@shared/api/ApiError'
import { apiBase, handle401 } from '@shared/api/config'
import { linkAbort } from '@shared/api/linkAbort'
import { localizeNetworkError, readErrorAnswer, serviceHeaders } from '@shared/api/request'
import { t } from '@shared/i18n'
import { retryAfterSeconds, tooManyRequestsMessage } from '@shared/lib/errorDetail'
import { saveFile } from '@shared/utils/saveFile'

/** A long history takes as long as it needs. The export is given up when nothing has arrived for this time. */
const STANDSTILL_MS = 60_000

/** Saves the whole history as "applications.csv". */
export async function exportApplicationsCsv(): Promise<void> {
  const headers = serviceHeaders()
  const link = linkAbort(null, STANDSTILL_MS)
  try {
    const response = await fetch(`${apiBase()}/applications/export`, { headers, signal: link.signal })
    if (!response.ok) throw await exportError(response, headers.get('Authorization') ?? '')
    const chunks: Uint8Array<ArrayBuffer>[] = []
    for await (const chunk of response.body ?? []) {
      chunks.push(chunk)
      link.restartTimer()
    }
    saveFile(new Blob(chunks, { type: 'text/csv' }), 'applications.csv')
  } catch (error) {
    throw localizeNetworkError(error, link.cause())
  } finally {
    link.release()
  }
}

/**
 * Returns the error for the caller to throw.
 */
async function exportError(response: Response, auth: string): Promise<unknown> {
  const { status } = response
  const { detail } = await readErrorAnswer(response)
  // Passes on the Authorization header that this request was sent with, not a newly read one.
  if (status === 401) return handle401(detail?.message ?? '', auth)
  const retryAfter = retryAfterSeconds(response.headers.get('Retry-After'))
  const silent =
    status === 429
      ? tooManyRequestsMessage(retryAfter)
      : t('Не удалось выгрузить историю откликов. Попробуй ещё раз через минуту.')
  // The server's own message wins; the prepared text is the fallback.
  return new ApiError(detail?.message || silent, { status, retryAfter, code: detail?.code })
}
