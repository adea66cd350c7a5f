const RETRY_MS = 1000
/** How long messages may be handled before the window can render. */
const BUDGET_MS = 8

interface StreamCallbacks {
  onMessage: (data: string) => void
  /** Called at each break of the stream and after each failed attempt to open it. */
  onError: () => void
  /** Called whenever the stream opens, also after a break. */
  onOpen: () => void
}

/**
 * Opens a stream of server-sent events, and opens it again after a break. Returns a function that closes it.
 *
 * The browser's own `EventSource` delivers a burst as thousands of tasks that all run before the next frame. This
 * function handles a burst in parts and lets the window render between them.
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
        // A hidden window doesn't render, and its timers are slow.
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

/** Waits for the next frame, but not for long: a window behind others may not render. */
function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, 100)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(resolve)
    })
  })
}

/** Returns a parser that takes the stream's text in any pieces and returns the data of complete unnamed events. */
export function createMessageParser(): (text: string) => string[] {
  let rest = ''
  let data: string[] = []
  let name = ''
  return (text) => {
    const messages: string[] = []
    // A carriage return at the end may be the first half of a line break.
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
