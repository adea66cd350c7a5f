const RETRY_MS = 1000
/** How long messages may hold up the drawing of a frame. */
const BUDGET_MS = 8

interface StreamCallbacks {
  onMessage: (data: string) => void
  /** Every break of the stream, and every failed try to open it again. */
  onError: () => void
  /** Every opening, those after a break included. */
  onOpen: () => void
}

/**
 * Opens a stream of server-sent events, and opens it again after a break; the answer closes it for good.
 *
 * The browser's own `EventSource` hands over a burst as thousands of tasks that all go before the next frame. This
 * reader takes a burst in pieces, leaves what it can't show yet in the connection, and lets the window draw between.
 */
export function openEventStream(url: string, { onMessage, onError, onOpen }: StreamCallbacks): () => void {
  const closing = new AbortController()
  const { signal } = closing

  async function read(): Promise<void> {
    const answer = await fetch(url, { signal })
    if (!answer.ok || !answer.body) throw new Error(`event stream: ${answer.status}`)
    onOpen()
    const reader = answer.body.getReader()
    const decoder = new TextDecoder()
    const messagesOf = createMessageParser()
    let began = performance.now()
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return
      for (const message of messagesOf(decoder.decode(value, { stream: true }))) {
        if (signal.aborted) return
        onMessage(message)
        // A hidden window draws nothing, and its timers are slow.
        if (performance.now() - began < BUDGET_MS || document.hidden) continue
        await nextFrame()
        began = performance.now()
      }
    }
  }

  async function keepReading(): Promise<void> {
    while (!signal.aborted) {
      await read().catch(() => {})
      if (signal.aborted) return
      onError()
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS))
    }
  }

  void keepReading()
  return () => closing.abort()
}

/** Waits until the window has drawn. One that lies behind others may not do so for long. */
function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, 100)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(resolve)
    })
  })
}

/** Cuts the text of the stream, in whatever pieces it comes, into the data of its unnamed events. */
export function createMessageParser(): (text: string) => string[] {
  let rest = ''
  let data: string[] = []
  let name = ''
  return (text) => {
    const messages: string[] = []
    // A carriage return at the very end may be the first half of a line break.
    const lines = (rest + text).split(/\r\n|\n|\r(?!$)/)
    rest = lines.pop() ?? ''
    for (const line of lines) {
      const [field = ''] = line.split(':', 1)
      const value = line.slice(field.length + 1).replace(/^ /, '')
      if (field === 'data') data.push(value)
      else if (field === 'event') name = value
      else if (line === '') {
        if (data.length > 0 && (name === '' || name === 'message')) messages.push(data.join('\n'))
        data = []
        name = ''
      }
    }
    return messages
  }
}
