/**
 * Turns a setting on or off that the server can only flip. It may have been changed elsewhere, and then the first request
 * does the opposite of what the user wants. Returns what the server has in the end.
 */
export async function flipTo(wanted: boolean, flip: () => Promise<{ enabled: boolean }>): Promise<boolean> {
  const { enabled } = await flip()
  return enabled === wanted ? enabled : (await flip()).enabled
}
