import { readonly, type Ref, ref, watch } from 'vue'
import { onServerStateEvent } from './serverStateBus'
import { recheckServiceAfterReconnect, serviceUnavailable } from './serviceAvailability'

/** The pause before what broke off is asked for again. It doubles until a page gets its answer. */
const REPEAT_MS = 3000
const REPEAT_MAX_MS = 60_000

const repeats = ref(0)
/** Goes up when something is answered again whose connection broke off: pages can ask for it once more. */
export const connectionRepeats = readonly(repeats)
const elsewhere = ref(0)
/** The same for other servers than the service's. */
export const repeatsElsewhere = readonly(elsewhere)

/** So many searches with the same path are followed: the latest ones, since their user has left the others. */
const SEARCHES = 3
export const pathOf = (address: string) => address.replace(/\?.*/, '')

/** By address: the next pause, and the timer of the present one. */
const pauses = new Map<string, number>()
const waiting = new Map<string, ReturnType<typeof setTimeout>>()
/** How many questions are under way, and which of the counters above go up when all have ended. */
let asked = 0
const answered = new Set<Ref<number>>()
onServerStateEvent((event) => {
  if (event === 'session-reset') forgetAll()
})
// When the whole service is back, all pages ask again. What fails then has its first pause before it.
watch(serviceUnavailable, (isDown) => isDown || forgetAll(), { flush: 'sync' })

function forgetAll(): void {
  for (const timer of waiting.values()) clearTimeout(timer)
  waiting.clear()
  pauses.clear()
}

/**
 * Call it when the connection of a request for `address` broke off, or its server failed. `ask` sends one that shows
 * whether it would be answered now, and rejects if not. It is repeated, ever more rarely, until there is an answer: only
 * then do the pages ask again, so that nothing moves in vain. With `once` a page asks only once more until it has got an
 * answer. `isElsewhere` is for other servers than the service's, about which its health says nothing.
 */
export function followBrokenConnection(
  address: string,
  ask: () => Promise<Response>,
  { once = false, isElsewhere = false } = {},
): void {
  if (waiting.has(address) || (once && pauses.has(address))) return
  const searches = [...waiting.keys()].filter((each) => pathOf(each) === pathOf(address))
  for (const former of searches.slice(0, 1 - SEARCHES)) forget(former)
  const pause = pauses.get(address) ?? REPEAT_MS
  pauses.set(address, Math.min(pause * 2, REPEAT_MAX_MS))
  const timer = setTimeout(() => void repeat(), pause)
  waiting.set(address, timer)

  async function repeat(): Promise<void> {
    // While the whole service is down, its health tells for all addresses.
    const isDown = serviceUnavailable.value && !isElsewhere
    if (isDown) recheckServiceAfterReconnect()
    asked++
    const isAnswered = !isDown && (await isComplete(ask()))
    asked--
    if (waiting.get(address) === timer) {
      waiting.delete(address)
      if (isAnswered) answered.add(isElsewhere ? elsewhere : repeats)
      // When the whole service is back, the pages hear of it without this question.
      else followBrokenConnection(address, ask, { once: once && isDown, isElsewhere })
    }
    // Once for all: each page would ask again for each address.
    if (asked > 0) return
    for (const counter of answered) counter.value++
    answered.clear()
  }
}

function forget(address: string): void {
  clearTimeout(waiting.get(address))
  waiting.delete(address)
  pauses.delete(address)
}

const isComplete = (answer: Promise<Response>) =>
  answer
    .then((response) => response.text())
    .then(
      () => true,
      () => false,
    )

/** Call it when a page has got an answer from `address`: after the next break, the pauses begin anew. */
export function recordAnswer(address: string): void {
  pauses.delete(address)
}
