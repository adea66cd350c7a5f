interface QuitOptions {
  /** Closes all windows as their user would; false when one stays. */
  closeWindows(force: boolean): Promise<boolean>
  /** Asks the host; false when it still has something to finish and will quit again. */
  willQuit(): boolean
  end(): Promise<void>
}

/** The order in which the application ends: the windows, then the host's consent, then the process. */
export class QuitCycle {
  private closing = false

  constructor(private readonly options: QuitOptions) {}

  /** With `force` an open draft is not asked about: whoever ends the session waits for no answer. */
  async quit(force = false): Promise<void> {
    if (this.closing && !force) return
    this.closing = true
    const closed = await this.options.closeWindows(force)
    this.closing = false
    if (closed && this.options.willQuit()) await this.options.end()
  }
}
