export type WithoutNulls<T> = { [Key in keyof T]: Exclude<T[Key], null> }

/** Some programs write null where others leave a field out. Then the defaults of a destructuring would not apply. */
export const withoutNulls = <T extends object>(record: T): WithoutNulls<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null)) as WithoutNulls<T>
