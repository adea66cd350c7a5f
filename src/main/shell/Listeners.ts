type Handlers<Events> = { [K in keyof Events]?: Events[K][] }

/** Keeps the handlers of typed events. */
export class Listeners<Events extends { [K in keyof Events]: (...args: never[]) => unknown }> {
  private readonly handlers: Handlers<Events> = {}

  on<K extends keyof Events>(event: K, handler: Events[K]): void {
    ;(this.handlers[event] ??= []).push(handler)
  }

  /** Calls each handler and answers what they answered. */
  emit<K extends keyof Events>(event: K, ...args: Parameters<Events[K]>): ReturnType<Events[K]>[] {
    return (this.handlers[event] ?? []).map((handler) => handler(...args) as ReturnType<Events[K]>)
  }
}
