let drawn: boolean | undefined

/** Without a suitable font, a flag shows as two letters or boxes. */
function drawsFlags(): boolean {
  const context = document.createElement('canvas').getContext('2d')
  if (!context) return true
  const width = (text: string) => context.measureText(text).width
  return width('🇷🇺') < width('🇷') + width('🇺')
}

/** Returns the flag and a space, or an empty text if the computer can't draw flags. */
export function countryFlag(emoji: string): string {
  drawn ??= drawsFlags()
  return drawn ? `${emoji} ` : ''
}
