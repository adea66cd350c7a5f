/** Larger files are refused without decoding them. */
export const SCREENSHOT_SOURCE_MAX = 15 * 1024 * 1024
/** The largest picture that the server accepts. */
export const MAX_BYTES = 5 * 1024 * 1024

/** The server's limits: the longest side, … */
const MAX_SIDE = 5000
/** … the sum of both sides, … */
const MAX_SIDE_SUM = 10_000
/** … and their ratio. */
const MAX_RATIO = 20

const JPEG_PREFIX = 'data:image/jpeg;base64,'

/**
 * Converts any picture that the browser can show to a data URL that the server accepts. Ordinary screenshots stay
 * unchanged; larger ones and other formats become a JPEG whose sides are at most `maxDim`.
 */
export async function downscaleImage(file: Blob, maxDim = 1600, quality = 0.85): Promise<string> {
  if (file.size > SCREENSHOT_SOURCE_MAX) throw new Error('Файл слишком большой')
  const bitmap = await createImageBitmap(file)
  try {
    if (file.size <= MAX_BYTES && isOrdinary(bitmap)) {
      const mime = supportedMime(new Uint8Array(await file.slice(0, 12).arrayBuffer()))
      // The type comes from the file's content, since its name may be wrong.
      if (mime) return await readDataUrl(file.slice(0, file.size, mime))
    }
    return encodeJpeg(bitmap, Math.min(maxDim, MAX_SIDE), quality)
  } finally {
    bitmap.close()
  }
}

function isOrdinary({ width, height }: ImageBitmap): boolean {
  return width + height <= MAX_SIDE_SUM && Math.max(width, height) <= MAX_RATIO * Math.min(width, height)
}

function encodeJpeg(bitmap: ImageBitmap, maxDim: number, quality: number): string {
  const { width, height } = fitDimensions(bitmap.width, bitmap.height, maxDim)
  const canvas = document.createElement('canvas')
  // A very narrow picture gets white margins, to stay within the ratio.
  canvas.width = Math.max(width, Math.ceil(height / MAX_RATIO))
  canvas.height = Math.max(height, Math.ceil(width / MAX_RATIO))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('canvas 2d context unavailable')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(bitmap, (canvas.width - width) / 2, (canvas.height - height) / 2, width, height)

  const url = canvas.toDataURL('image/jpeg', quality)
  if (!url.startsWith(JPEG_PREFIX)) throw new Error('Не удалось обработать картинку')
  if (decodedSize(url.slice(JPEG_PREFIX.length)) > MAX_BYTES) {
    throw new Error('Картинка не помещается в лимит 5 МБ')
  }
  return url
}

function decodedSize(base64: string): number {
  const padding = base64.endsWith('==') ? 2 : base64.endsWith('=') ? 1 : 0
  return (base64.length * 3) / 4 - padding
}

/** The largest size of the same shape whose sides are at most `maxDim`. */
export function fitDimensions(width: number, height: number, maxDim: number) {
  const scale = maxDim / Math.max(width, height)
  if (scale >= 1) return { width, height }
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** Detects the format by the first bytes. Returns null when the server doesn't accept it. */
export function supportedMime(bytes: Uint8Array): 'image/jpeg' | 'image/png' | 'image/webp' | null {
  const has = (signature: string, at = 0) =>
    [...signature].every((char, i) => bytes[at + i] === char.charCodeAt(0))
  if (has('\xff\xd8\xff')) return 'image/jpeg'
  if (has('\x89PNG\r\n\x1a\n')) return 'image/png'
  return has('RIFF') && has('WEBP', 8) ? 'image/webp' : null
}

export function readDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(new Error('Не удалось прочитать картинку'))
    reader.onabort = () => reject(new Error('Чтение картинки прервано'))
    reader.readAsDataURL(blob)
  })
}
