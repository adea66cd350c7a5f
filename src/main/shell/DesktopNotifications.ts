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

/** Notifications by the desktop's own service on the session bus. */
export class DesktopNotifications implements Notifications {
  private readonly clicks = new Map<number, () => void>()
  private connected: Promise<Connection> | null = null

  constructor(private readonly application: { name: string; title: string }) {}

  async isSupported(): Promise<boolean> {
    try {
      // The service may be one that the bus starts when it is first called.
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
      const hasMarkup = (capabilities as string[]).includes('body-markup')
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
    // Most starts show no notification, and loading this takes a noticeable part of one.
    const library = await import('@jellybrick/dbus-next')
    const bus = library.sessionBus()
    await new Promise<void>((resolve, reject) => {
      bus.once('connect', resolve)
      // The library's types leave this event out.
      ;(bus as EventEmitter).on('error', (error: Error) => {
        this.connected = null
        reject(error)
      })
    })
    // A click may arrive together with the answer that names its notification, which has to be noted first.
    bus.on('message', (message) => setImmediate(() => this.hear(message)))
    const connection = { library, bus }
    await callBus(connection, 'AddMatch', 's', [`type='signal',sender='${SERVICE}',interface='${SERVICE}'`])
    return connection
  }

  private hear({ interface: source, member, body }: Message): void {
    if (source !== SERVICE) return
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
  const answer = await bus.call(new library.Message(message))
  return answer?.body ?? []
}

const escapeMarkup = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
