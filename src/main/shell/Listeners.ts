type Handlers<Events> = { [K in keyof Events]?: Events[K][] }

/** A typed event emitter that collects the return values of its handlers. */
export class Listeners<Events extends { [K in keyof Events]: (...args: never[]) => unknown }> {
  private readonly handlers: Handlers<Events> = {}

  on<K extends keyof Events>(event: K, handler: Events[K]): void {
    ;(this.handlers[event] ??= []).push(handler)
  }

  /** Calls all handlers of an event and returns their results. */
  emit<K extends keyof Events>(event: K, ...args: Parameters<Events[K]>): ReturnType<Events[K]>[] {
    return (this.handlers[event] ?? []).map((handler) => handler(...args) as ReturnType<Events[K]>)
  }
}
