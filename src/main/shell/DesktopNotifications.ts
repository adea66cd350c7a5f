/*
 * Sends requests to the desktop's notification service over the D-Bus session bus and runs a
 * stored handler when a notification is clicked. Requests share one connection, which the first of
 * them opens; it is forgotten when opening fails or the bus reports an error, so the next request
 * opens a new one. Signals arrive over the same connection and find their handler by the id that
 * `show` stored. A failed request becomes false for the caller of a public method.
 */
import type { EventEmitter } from 'node:events'
import type { Message, MessageBus } from '@jellybrick/dbus-next'
import type { Notifications } from './types'

const SERVICE = 'org.freedesktop.Notifications'
const PATH = '/org/freedesktop/Notifications'
const BUS = 'org.freedesktop.DBus'

type Library = typeof import('@jellybrick/dbus-next')
type Call = ConstructorParameters<typeof Message>[0]

interface Connection {
  library: Library
  bus: MessageBus
}

/** Shows notifications through the desktop's notification service on D-Bus. */
export class DesktopNotifications implements Notifications {
  private readonly clicks = new Map<number, () => void>()
  /**
   * Holds the promise, not the finished connection, so that simultaneous calls such as the two in
   * `isSupported` share one opening.
   */
  private connected: Promise<Connection> | null = null

  constructor(private readonly application: { name: string; title: string }) {}

  async isSupported(): Promise<boolean> {
    try {
      // A service that is not running yet is started by the first call.
      const [running, startable] = await Promise.all([
        this.bus('ListNames'),
        this.bus('ListActivatableNames'),
      ])
      return [running, startable].some(([names]) => (names as string[]).includes(SERVICE))
    } catch {
      return false
    }
  }

  async show(notification: { title: string; body: string; onClick: () => void }): Promise<boolean> {
    try {
      const { library } = await this.connect()
      const [capabilities] = await this.service('GetCapabilities')
      // Only a service with this capability parses the body as markup. Any other would show an
      // escaped `&lt;` literally.
      const hasMarkup = (capabilities as string[]).includes('body-markup')
      // The signature has one type per argument. The 0 replaces no earlier notification, the
      // `default` action reports a click on the notification itself, and -1 leaves the expiry to
      // the service.
      const [id] = await this.service('Notify', 'susssasa{sv}i', [
        this.application.title,
        0,
        this.application.name,
        notification.title,
        hasMarkup ? escapeMarkup(notification.body) : notification.body,
        ['default', ''],
        { 'desktop-entry': new library.Variant('s', this.application.name) },
        -1,
      ])
      this.clicks.set(id as number, notification.onClick)
      return true
    } catch {
      return false
    }
  }

  private async bus(member: string): Promise<unknown[]> {
    return callBus(await this.connect(), member)
  }

  private async service(member: string, signature?: string, body?: unknown[]): Promise<unknown[]> {
    return call(await this.connect(), {
      destination: SERVICE,
      path: PATH,
      interface: SERVICE,
      member,
      signature,
      body,
    })
  }

  private connect(): Promise<Connection> {
    this.connected ??= this.open().catch((error: unknown) => {
      this.connected = null
      throw error
    })
    return this.connected
  }

  private async open(): Promise<Connection> {
    // Loaded on first use, because it would slow down every start.
    const library = await import('@jellybrick/dbus-next')
    const bus = library.sessionBus()
    await new Promise<void>((resolve, reject) => {
      bus.once('connect', resolve)
      // This event is missing from the library's types.
      ;(bus as EventEmitter).on('error', (error: Error) => {
        // This listener stays after connecting: a later error drops the connection, while `reject`
        // no longer has any effect.
        this.connected = null
        reject(error)
      })
    })
    // A click can arrive together with the response that contains the notification's id. Wait until `show` has
    // stored that id.
    bus.on('message', (message) => setImmediate(() => this.onSignal(message)))
    const connection = { library, bus }
    // The bus delivers these signals only after a match rule asks for them. `this.bus` would wait
    // here forever, because it awaits the promise that this method has yet to fulfil.
    await callBus(connection, 'AddMatch', 's', [`type='signal',sender='${SERVICE}',interface='${SERVICE}'`])
    return connection
  }

  private onSignal({ interface: source, member, body }: Message): void {
    if (source !== SERVICE) return
    // Both signals below carry the id first. An id that `show` did not store has no entry and does
    // nothing.
    const id = body[0] as number
    if (member === 'ActionInvoked') this.clicks.get(id)?.()
    if (member === 'NotificationClosed') this.clicks.delete(id)
  }
}

function callBus(connection: Connection, member: string, signature?: string, body?: unknown[]) {
  const path = '/org/freedesktop/DBus'
  return call(connection, { destination: BUS, path, interface: BUS, member, signature, body })
}

async function call({ library, bus }: Connection, message: Call): Promise<unknown[]> {
  const response = await bus.call(new library.Message(message))
  return response?.body ?? []
}

/**
 * The ampersand goes first. Replaced last, it would turn the `&lt;` made from `<` into `&amp;lt;`.
 */
const escapeMarkup = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
