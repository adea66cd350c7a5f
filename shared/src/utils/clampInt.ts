/** The whole number that was typed, within its bounds; `fallback` as it is when nothing or no number was typed. */
export function clampInt(
  value: number | string | null | undefined,
  min: number,
  max: number,
  fallback: number,
): number {
  if (value == null || value === '') return fallback
  const number = Number(value)
  if (!Number.isFinite(number)) return fallback
  // Adding zero turns the -0 of a fraction like -0.5 into 0.
  return Math.min(Math.max(Math.trunc(number) + 0, min), max)
}
