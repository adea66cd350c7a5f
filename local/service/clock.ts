/** The service's time: the machine's, moved by an offset that tests set. */
export class Clock {
  offsetMs = 0

  now(): number {
    return Date.now() + this.offsetMs
  }
}
