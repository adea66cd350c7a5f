import { createHash, randomInt } from 'node:crypto'
import type { Clock } from '../clock'
import { drawPng } from './png'

/** Seven rows of five points for each digit. The highest bit is the leftmost point. */
const DIGITS = [
  [14, 17, 19, 21, 25, 17, 14],
  [4, 12, 4, 4, 4, 4, 14],
  [14, 17, 1, 2, 4, 8, 31],
  [31, 2, 4, 2, 1, 17, 14],
  [2, 6, 10, 18, 31, 2, 2],
  [31, 16, 30, 1, 1, 17, 14],
  [6, 8, 16, 30, 17, 17, 14],
  [31, 1, 2, 4, 8, 8, 8],
  [14, 17, 17, 14, 17, 17, 14],
  [14, 17, 17, 15, 1, 2, 12],
]
const LENGTH = 5
const POINT = 6
const STEP = 7 * POINT
const MARGIN = 18

/** Draws the digits on a wave, with thin lines across. */
function draw(text: string): string {
  const width = text.length * STEP + 2 * MARGIN
  const height = 7 * POINT + 2 * MARGIN
  const phase = randomInt(628) / 100
  return drawPng(width, height, (x, y) => {
    const wave = Math.round(6 * Math.sin(x / 28 + phase))
    const column = Math.floor((x - MARGIN) / POINT)
    const row = Math.floor((y - MARGIN - wave) / POINT)
    const digit = DIGITS[Number(text[Math.floor(column / 7)])]
    const place = ((column % 7) + 7) % 7
    const inked = place < 5 && ((digit?.[row] ?? 0) >> (4 - place)) & 1
    if (inked) return 40
    const line = Math.abs(y - height / 2 - 20 * Math.sin(x / 45 + phase)) < 1
    return line ? 130 : 236
  })
}

/** A captcha. Like the job board's, its picture changes after a while. */
export class Captcha {
  readonly #clock: Clock
  readonly #lifeMs: number
  #text = ''
  #image = ''
  #until = 0

  constructor(clock: Clock, lifeMs: number) {
    this.#clock = clock
    this.#lifeMs = lifeMs
    this.renew()
  }

  /** The right answer. */
  get text(): string {
    if (this.#clock.now() >= this.#until) this.renew()
    return this.#text
  }

  /** The picture as a PNG in Base64, and its id. */
  get frame(): { image: string; id: string } {
    if (this.#clock.now() >= this.#until) this.renew()
    return { image: this.#image, id: createHash('sha256').update(this.#image).digest('hex').slice(0, 16) }
  }

  renew(): void {
    const before = this.#text
    while (this.#text === before) {
      this.#text = Array.from({ length: LENGTH }, () => randomInt(10)).join('')
    }
    this.#image = draw(this.#text)
    this.#until = this.#clock.now() + this.#lifeMs
  }
}
