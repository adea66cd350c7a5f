import { request, type RequestOptions } from '../request'

/** Uploads one file as a form, under the name `file`. */
export function sendFile<T>(url: string, file: File, options: RequestOptions): Promise<T> {
  const body = new FormData()
  body.append('file', file)
  return request<T>(url, { ...options, method: 'POST', body })
}
