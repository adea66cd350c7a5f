/** Returns a deep copy of JSON data without Vue's proxies. */
export function plainCopy<T>(value: T): T {
  return JSON.parse(JSON.stringify(value)) as T
}
