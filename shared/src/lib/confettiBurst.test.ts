/*
 * Replaces animation frames, the motion setting and the canvas context, so that a burst can be
 * stepped through by hand and its drawing counted.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { confettiBurst } from './confettiBurst'

let frames: FrameRequestCallback[] = []
let reducedMotion = false
const drawn = vi.fn()

beforeEach(() => {
  frames = []
  vi.stubGlobal('requestAnimationFrame', (frame: FrameRequestCallback) => frames.push(frame))
  vi.stubGlobal('matchMedia', () => ({ matches: reducedMotion }))
  // Any method of the context does nothing, except that `fillRect`, called once per drawn piece,
  // is counted.
  const context = new Proxy({}, { get: (_, name) => (name === 'fillRect' ? drawn : () => {}) })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never)
})
afterEach(() => {
  vi.unstubAllGlobals()
  reducedMotion = false
})

const canvases = () => document.querySelectorAll('canvas').length

it('draws its pieces until the last has faded, and takes its canvas away', () => {
  confettiBurst({ count: 3 })
  expect(canvases()).toBe(1)
  let seconds = 0
  for (let now = performance.now(); frames.length > 0; seconds += 0.05) frames.pop()?.((now += 50))
  expect(drawn.mock.calls.length).toBeGreaterThan(3)
  // The slowest fading takes 1 / 0.55 = 1.82 s, which is 37 steps of 0.05 s, or 1.85 s.
  expect(seconds).toBeLessThan(1.95)
  expect(canvases()).toBe(0)
})

it('stays away from those who asked for less motion', () => {
  reducedMotion = true
  confettiBurst()
  expect(canvases()).toBe(0)
})
