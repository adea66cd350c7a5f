export interface Labelled<T> {
  readonly value: T
  readonly label: string
}

/** An option of a field. Its label is a getter, so that it follows the interface language. For codes use `wordsOf`. */
export function labelled<const T>(value: T, label: () => string): Labelled<T> {
  return {
    value,
    get label() {
      return label()
    },
  }
}
