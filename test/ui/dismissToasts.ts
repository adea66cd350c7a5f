import { useToastState } from '../../shared/src/composables/useToast'

/** Toasts outlive the component that showed them, and would be there in the next test. */
export function dismissToasts(): void {
  const { toasts, dismiss } = useToastState()
  for (const { id } of toasts.value) dismiss(id)
}
