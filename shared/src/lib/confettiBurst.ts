/*
 * Throws a burst of coloured pieces upwards from one point and lets them fall and fade on a canvas
 * laid over the page. Each call has its own canvas, pieces and frame loop, so bursts can overlap.
 * Every frame moves the pieces by the time passed and draws them; the first frame that draws none
 * removes the canvas.
 */
import { prefersReducedMotion } from '@shared/utils/prefersReducedMotion'

/**
 * Lengths are in CSS pixels, speeds per second and angles in radians. `life` falls from 1 to 0 by
 * `decay` per second.
 */
interface Piece {
  x: number
  y: number
  vx: number
  vy: number
  rot: number
  vrot: number
  size: number
  color: string
  life: number
  decay: number
}

interface ConfettiOptions {
  /** The starting point, as fractions of the window's width and height. */
  origin?: { x: number; y: number }
  count?: number
}

const COLORS = ['#0EA5E9', '#0369A1', '#22C55E', '#F59E0B', '#F87171', '#38BDF8']
/** Pixels per second squared. */
const GRAVITY = 900
/** The longest time step: after a stall the pieces go on from where they were. */
const LONGEST_STEP_S = 0.05
const BELOW_EDGE = 20

/**
 * Since y grows downwards, the negative angle, from about -31° to -149°, sends each piece upwards.
 * A decay of 0.55 to 0.9 gives it 1.1 to 1.8 seconds.
 */
function createPiece(x: number, y: number): Piece {
  const angle = -Math.PI * (0.17 + 0.66 * Math.random())
  const speed = 380 + 420 * Math.random()
  return {
    x,
    y,
    vx: Math.cos(angle) * speed,
    vy: Math.sin(angle) * speed,
    rot: Math.random() * 2 * Math.PI,
    vrot: (Math.random() - 0.5) * 12,
    size: 6 + 5 * Math.random(),
    color: COLORS[Math.floor(Math.random() * COLORS.length)] ?? '',
    decay: 0.55 + 0.35 * Math.random(),
    life: 1,
  }
}

function advance(piece: Piece, seconds: number): void {
  piece.vy += GRAVITY * seconds
  piece.x += piece.vx * seconds
  piece.y += piece.vy * seconds
  piece.rot += piece.vrot * seconds
  // Stops at exactly 0, which the frame loop compares with.
  piece.life = Math.max(0, piece.life - piece.decay * seconds)
}

function draw(context: CanvasRenderingContext2D, { x, y, rot, size, color, life }: Piece): void {
  context.save()
  context.translate(x, y)
  context.rotate(rot)
  // Opaque until life falls to 0.625, then fading: a life of 0.25 gives 0.4.
  context.globalAlpha = Math.min(1, life * 1.6)
  context.fillStyle = color
  context.fillRect(-size / 2, (-size * 0.62) / 2, size, size * 0.62)
  context.restore()
}

/** Draws confetti over the page for up to two seconds. Clicks pass through it. */
export function confettiBurst({ origin = { x: 0.5, y: 0.72 }, count = 90 }: ConfettiOptions = {}): void {
  if (prefersReducedMotion()) return
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  if (!context) return

  const { innerWidth: width, innerHeight: height } = window
  const ratio = Math.min(window.devicePixelRatio || 1, 2)
  canvas.width = width * ratio
  canvas.height = height * ratio
  canvas.setAttribute('aria-hidden', 'true')
  canvas.style.cssText = `position: fixed; top: 0; left: 0; width: ${width}px; height: ${height}px;
    pointer-events: none; z-index: var(--yvo-layer-drawer)`
  // Lets the drawing use CSS pixels. It has to follow the sizing above, because setting a canvas's
  // width or height resets its context.
  context.scale(ratio, ratio)
  document.body.append(canvas)

  const pieces = Array.from({ length: count }, () => createPiece(origin.x * width, origin.y * height))
  let before = performance.now()

  requestAnimationFrame(function frame(now) {
    // The first frame's time may lie before the start.
    const seconds = Math.min(Math.max(0, now - before) / 1000, LONGEST_STEP_S)
    // Moves on by the full time even when the step was cut, so the rest of a stall is dropped, not
    // caught up.
    before = now
    context.clearRect(0, 0, width, height)
    let alive = false
    for (const piece of pieces) {
      if (piece.life === 0) continue
      advance(piece, seconds)
      // A piece below the window no longer keeps the loop running, even if it has life left.
      if (piece.life === 0 || piece.y > height + BELOW_EDGE) continue
      alive = true
      draw(context, piece)
    }
    if (alive) requestAnimationFrame(frame)
    else canvas.remove()
  })
}
