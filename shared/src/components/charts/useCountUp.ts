import { inject, onScopeDispose, readonly, type Ref, shallowRef, watch } from 'vue'
import { routeLocationKey } from 'vue-router'
import { animateValue, parseStatValue } from '@shared/lib/countUp'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { prefersReducedMotion } from '@shared/utils/prefersReducedMotion'

type Figure = string | number

const DURATION_MS = 700

/** The figures that were shown last, by page and title: at the next visit a tile goes on from there. */
const lastFigures = new Map<string, Figure>()

/**
 * The text to show for a figure: it counts from the one on the screen to each new one. The first time it starts at
 * zero; a figure that was there at an earlier visit and hasn't changed just stands.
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
      // Minutes don't count up to hours.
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
