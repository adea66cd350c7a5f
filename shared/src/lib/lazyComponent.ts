import { type AsyncComponentLoader, type Component, defineAsyncComponent } from 'vue'
import AsyncLoadState from '@shared/components/AsyncLoadState.vue'
import { reportClientError } from './errorHandling'

export const LAZY_COMPONENT_TIMEOUT_MS = 30_000

export interface LazyComponentOptions {
  /** Shows nothing while the code loads or after it failed to load. */
  quiet?: boolean
  loadingComponent?: Component
  /** Shown after a failure, which it gets as its `error` prop. */
  errorComponent?: Component
  /** Milliseconds before the loading placeholder shows. */
  delay?: number
}

const Nothing = () => null

/** A component whose code is loaded when it is first shown: `lazyComponent(() => import('./Chart.vue'))`. */
export function lazyComponent<T extends Component>(
  loader: AsyncComponentLoader<T>,
  options: LazyComponentOptions = {},
): T {
  const { quiet = false, loadingComponent = AsyncLoadState, errorComponent = AsyncLoadState } = options
  return defineAsyncComponent({
    loader: () => loadOrReport(loader),
    loadingComponent: quiet ? Nothing : loadingComponent,
    errorComponent: quiet ? Nothing : errorComponent,
    delay: options.delay ?? 200,
    timeout: LAZY_COMPONENT_TIMEOUT_MS,
    suspensible: false,
  })
}

/** Tries a second time, unless the window is offline. */
async function loadOrReport<T>(loader: () => Promise<T>): Promise<T> {
  try {
    return await loader().catch((error: unknown) => {
      if (navigator.onLine) return loader()
      throw error
    })
  } catch (error) {
    reportClientError('chunk', error)
    throw error
  }
}

/**
 * Returns the component behind a template ref once its code has loaded. Until then the ref points to a placeholder,
 * which lacks the component's methods.
 */
export function loadedInstance<T extends object, K extends keyof T>(
  value: T | null | undefined,
  method: K,
): T | undefined {
  return value && typeof value[method] === 'function' ? value : undefined
}
