import { computed, readonly, ref } from 'vue'

export interface Toast {
  readonly id: number
  readonly type: 'success' | 'error' | 'info'
  /** Already in the interface language. */
  readonly message: string
}

interface ToastOptions {
  /** How long the toast stays, in milliseconds. */
  duration?: number
}

const MAX_VISIBLE = 3
const DEFAULT_DURATION = 3500

/** Oldest first. */
const toasts = ref<Toast[]>([])
const running = new Map<number, { timer: ReturnType<typeof setTimeout>; expiresAt: number }>()
/** The remaining time of each toast while they are paused or held back. */
const remaining = new Map<number, number>()
let paused = false
/** How many dialogs hold the toasts back. */
const holds = ref(0)
const isHeld = computed(() => holds.value > 0)
let lastId = 0

function add(type: Toast['type'], message: string, duration = DEFAULT_DURATION): number {
  const id = ++lastId
  toasts.value.push({ id, type, message })
  for (const oldest of toasts.value.slice(0, -MAX_VISIBLE)) dismiss(oldest.id)
  if (paused || isHeld.value) remaining.set(id, duration)
  else run(id, duration)
  return id
}

function run(id: number, duration: number): void {
  running.set(id, { timer: setTimeout(() => dismiss(id), duration), expiresAt: Date.now() + duration })
}

function dismiss(id: number): void {
  clearTimeout(running.get(id)?.timer)
  running.delete(id)
  remaining.delete(id)
  toasts.value = toasts.value.filter((toast) => toast.id !== id)
  if (toasts.value.length === 0) paused = false
}

function pauseAll(): void {
  paused = true
  stopTime()
}

function resumeAll(): void {
  paused = false
  continueTime()
}

/** Hides the toasts until the returned function is called. They then stay for the time that they had left. */
export function holdToasts(): () => void {
  holds.value++
  stopTime()
  return () => {
    holds.value--
    continueTime()
  }
}

function stopTime(): void {
  for (const [id, { timer, expiresAt }] of running) {
    clearTimeout(timer)
    remaining.set(id, Math.max(0, expiresAt - Date.now()))
  }
  running.clear()
}

function continueTime(): void {
  if (paused || isHeld.value) return
  for (const [id, duration] of remaining) run(id, duration)
  remaining.clear()
}

/** Shows short messages that disappear by themselves. Each function returns the new toast's id. */
export function useToast() {
  return {
    success: (message: string, options?: ToastOptions) => add('success', message, options?.duration),
    error: (message: string, options?: ToastOptions) => add('error', message, options?.duration),
    info: (message: string, options?: ToastOptions) => add('info', message, options?.duration),
    dismiss,
  }
}

/** All toasts, for `ToastHost`. None is shown while `isHeld` is true. */
export function useToastState() {
  return { toasts: readonly(toasts), isHeld, dismiss, pauseAll, resumeAll }
}
