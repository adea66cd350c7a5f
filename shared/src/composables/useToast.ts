import { readonly, ref } from 'vue'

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
/** The remaining time of each toast while they are paused. */
const remaining = new Map<number, number>()
let paused = false
let lastId = 0

function add(type: Toast['type'], message: string, duration = DEFAULT_DURATION): number {
  const id = ++lastId
  toasts.value.push({ id, type, message })
  for (const oldest of toasts.value.slice(0, -MAX_VISIBLE)) dismiss(oldest.id)
  if (paused) remaining.set(id, duration)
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
  if (paused) return
  paused = true
  for (const [id, { timer, expiresAt }] of running) {
    clearTimeout(timer)
    remaining.set(id, Math.max(0, expiresAt - Date.now()))
  }
  running.clear()
}

function resumeAll(): void {
  if (!paused) return
  paused = false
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

/** The open toasts, for `ToastHost`. */
export function useToastState() {
  return { toasts: readonly(toasts), dismiss, pauseAll, resumeAll }
}
