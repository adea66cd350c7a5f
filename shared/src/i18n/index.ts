/** Translates an interface text; placeholders are `{p0}`, `{p1}` … */
export function t(source: string, params?: Record<string, unknown>, _context?: string): string {
  if (!params) return source
  return source.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(params, name) ? String((params[name] as string | number | null) ?? '') : whole,
  )
}
