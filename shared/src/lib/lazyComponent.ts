import { type AsyncComponentLoader, type Component, defineAsyncComponent } from 'vue'
import AsyncLoadState from '@shared/components/AsyncLoadState.vue'
import { reportClientError } from './errorHandling'

export const LAZY_COMPONENT_TIMEOUT_MS = 30_000

export interface LazyComponentOptions {
  /** Shows nothing in place of the block, neither while it loads nor when it cannot be loaded. */
  quiet?: boolean
  loadingComponent?: Component
  /** Gets the failure as its `error` property. */
  errorComponent?: Component
  /** How long the place stays empty before the placeholder shows, in milliseconds. */
  delay?: number
}

const Nothing = () => null

/** A part of a page whose code is loaded when it is first shown: `lazyComponent(() => import('./Chart.vue'))`. */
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

/** Tries again once, unless the network is known to be away. */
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
 * The component behind a reference to a lazy block, once it is there: while the code loads, the reference points to a
 * placeholder without the component's methods.
 */
export function loadedInstance<T extends object, K extends keyof T>(
  value: T | null | undefined,
  method: K,
): T | undefined {
  return value && typeof value[method] === 'function' ? value : undefined
}
