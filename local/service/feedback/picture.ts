/*
 * Accepts a picture sent as a data URL only if its decoded bytes begin with the signature of the
 * declared type.
 */
import type { Field } from '../../shared/fields'

const MAX_BYTES = 5 * 1024 * 1024

const SIGNATURES: Record<string, RegExp> = {
  'image/jpeg': /^\xff\xd8\xff/,
  'image/png': /^\x89PNG\r\n/,
  'image/webp': /^RIFF.{4}WEBP/s,
}

/** A data URL of a picture whose content matches its type. */
export const picture = (): Field<string> & { required: true } => ({
  required: true,
  check(value) {
    const [, type = '', base64 = ''] = /^data:([^;]+);base64,(.+)$/.exec(String(value)) ?? []
    const bytes = Buffer.from(base64, 'base64')
    // Text that is no data URL leaves `type` empty, which has no signature, so it is refused here
    // too.
    if (!SIGNATURES[type]?.test(bytes.toString('latin1', 0, 12))) {
      return { type: 'picture_type', msg: 'Input should be a JPEG, PNG or WebP picture' }
    }
    return bytes.length > MAX_BYTES ? { type: 'picture_too_large', msg: 'At most 5 MiB' } : null
  },
})
