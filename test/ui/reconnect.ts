import { nextTick } from 'vue'

/** Lets the network connection break and come back. */
export async function reconnect(): Promise<void> {
  for (const event of ['offline', 'online']) {
    window.dispatchEvent(new Event(event))
    await nextTick()
  }
}
