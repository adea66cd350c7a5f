export interface Labelled<T> {
  readonly value: T
  readonly label: string
}

/** One row of a table of choices. Its label is worked out when it is read, so it follows the interface language. */
export function labelled<const T>(value: T, label: () => string): Labelled<T> {
  return {
    value,
    get label() {
      return label()
    },
  }
}
