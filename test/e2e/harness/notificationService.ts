/*
 * Takes the place of the desktop's notification service on the given bus, keeps what the
 * application shows, and sends back clicks as signals. The handler fills `shown`, and a test
 * passes an `id` from there to `click`.
 */
import { Message, MessageType, sessionBus } from '@jellybrick/dbus-next'

const SERVICE = 'org.freedesktop.Notifications'

interface Shown {
  id: number
  title: string
  body: string
  actions: string[]
}

/** Replaces the desktop's notification service. Tests click on notifications through it. */
export async function startNotificationService(busAddress: string) {
  const bus = sessionBus({ busAddress })
  const shown: Shown[] = []
  bus.addMethodHandler((message: Message) => {
    // False leaves the message to the library, which answers calls that no handler has taken.
    if (message.type !== MessageType.METHOD_CALL || message.interface !== SERVICE) return false
    // The browser calls further methods, too.
    if (!['GetCapabilities', 'Notify'].includes(message.member ?? '')) return false
    if (message.member === 'GetCapabilities') {
      bus.send(Message.newMethodReturn(message, 'as', [['body', 'body-markup', 'actions']]))
    } else {
      const [, , , title, body, actions] = message.body as [string, number, string, string, string, string[]]
      // The first notification gets 7, the next 8, so an id can't be mistaken for an index in
      // `shown`.
      const id = shown.length + 7
      shown.push({ id, title, body, actions })
      bus.send(Message.newMethodReturn(message, 'u', [id]))
    }
    return true
  })
  // The name is claimed only after the handler is in place, so no early call is missed.
  await bus.requestName(SERVICE)
  const signal = (member: string, signature: string, body: unknown[]) =>
    bus.send(Message.newSignal('/org/freedesktop/Notifications', SERVICE, member, signature, body))
  return {
    shown,
    click: (id: number) => signal('ActionInvoked', 'us', [id, 'default']),
    stop: () => bus.disconnect(),
  }
}
