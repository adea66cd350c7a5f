let drawn: boolean | undefined

/** Without a colour font a flag falls apart into two letters or two boxes. */
function drawsFlags(): boolean {
  const context = document.createElement('canvas').getContext('2d')
  if (!context) return true
  const width = (text: string) => context.measureText(text).width
  return width('🇷🇺') < width('🇷') + width('🇺')
}

/** The flag with the space after it, or nothing where flags cannot be drawn. */
export function countryFlag(emoji: string): string {
  drawn ??= drawsFlags()
  return drawn ? `${emoji} ` : ''
}
