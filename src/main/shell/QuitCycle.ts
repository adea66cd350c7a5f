interface QuitOptions {
  /** Closes all windows. Resolves to false if one of them stays open. */
  closeWindows(force: boolean): Promise<boolean>
  /** Returns false if the host has work to finish. It then calls `quit` again. */
  willQuit(): boolean
  end(): Promise<void>
}

/** Quits the application in order: closes the windows, lets the host finish, ends the process. */
export class QuitCycle {
  private closing = false

  constructor(private readonly options: QuitOptions) {}

  /** With `force`, windows close without asking about unsaved work. */
  async quit(force = false): Promise<void> {
    if (this.closing && !force) return
    this.closing = true
    const closed = await this.options.closeWindows(force)
    this.closing = false
    if (closed && this.options.willQuit()) await this.options.end()
  }
}
