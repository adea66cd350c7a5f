/*
 * Draws a black and white square that varies with a hash of its text and has the three corner
 * marks of a QR code, but encodes nothing that could be read back.
 */
import { createHash } from 'node:crypto'
import { drawPng } from './png'

const SIDE = 25
const SCALE = 7
const BORDER = 4

/** A picture that only looks like a QR code: nobody scans it here. */
export function qrPicture(text: string): string {
  const noise = createHash('sha512').update(text).digest()
  const inked = (x: number, y: number): boolean => {
    for (const [cornerX, cornerY] of [
      [3, 3],
      [SIDE - 4, 3],
      [3, SIDE - 4],
    ] as const) {
      const distance = Math.max(Math.abs(x - cornerX), Math.abs(y - cornerY))
      // Distances 0, 1 and 3 are dark, 2 and 4 light: a block, a ring and a light edge.
      if (distance <= 4) return distance !== 2 && distance !== 4
    }
    const bit = x * SIDE + y
    return Boolean(((noise[bit % noise.length] ?? 0) >> (bit % 7)) & 1)
  }
  const size = (SIDE + 2 * BORDER) * SCALE
  return drawPng(size, size, (x, y) => {
    const column = Math.floor(x / SCALE) - BORDER
    const row = Math.floor(y / SCALE) - BORDER
    const inside = column >= 0 && row >= 0 && column < SIDE && row < SIDE
    return inside && inked(column, row) ? 0 : 255
  })
}
