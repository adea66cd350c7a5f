import { inject, onScopeDispose, readonly, type Ref, shallowRef, watch } from 'vue'
import { routeLocationKey } from 'vue-router'
import { animateValue, parseStatValue } from '@shared/lib/countUp'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { prefersReducedMotion } from '@shared/utils/prefersReducedMotion'

type Figure = string | number

const DURATION_MS = 700

/** The last value of each tile, by page and title, so that it doesn't count up again at every visit. */
const lastFigures = new Map<string, Figure>()

/**
 * Returns the text to show while a number counts to its value. It starts at zero the first time, and after that at the
 * number that was shown before, also on an earlier visit to the page.
 */
export function useCountUp(title: string, figure: () => Figure): Readonly<Ref<Figure | undefined>> {
  const page = inject(routeLocationKey, undefined)?.path ?? ''
  const key = [sessionEpoch.value, page, title].join('\n')
  const shown = shallowRef(lastFigures.get(key))
  let stop = () => {}

  watch(
    figure,
    (next) => {
      stop()
      lastFigures.set(key, next)
      const from = parseStatValue(shown.value)
      const to = parseStatValue(next)
      // Don't count from minutes to hours.
      const sameForm = !from || from.format(0) === to?.format(0)
      const start = from?.num ?? 0
      if (!to || !sameForm || start === to.num || prefersReducedMotion()) {
        shown.value = next
        return
      }
      stop = animateValue({
        from: start,
        to: to.num,
        duration: DURATION_MS,
        onUpdate: (n) => (shown.value = to.format(n)),
        onComplete: () => (shown.value = next),
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => stop())
  return readonly(shown)
}
