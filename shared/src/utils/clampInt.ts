/** Reads a typed whole number and limits it to `min` and `max`. Returns `fallback` if it isn't a number. */
export function clampInt(
  value: number | string | null | undefined,
  min: number,
  max: number,
  fallback: number,
): number {
  if (value == null || value === '') return fallback
  const number = Number(value)
  if (!Number.isFinite(number)) return fallback
  // `+ 0` turns -0 into 0.
  return Math.min(Math.max(Math.trunc(number) + 0, min), max)
}
