/** The seven base colours of a theme. All other colours are calculated from them. */
type Palette = Readonly<Record<`--tg-theme-${string}`, string>>

/**
 * Keep the same keys in both palettes: `applyTheme` overwrites them but removes none, so a key
 * found in only one would survive a switch.
 */
export const WEB_LIGHT_PALETTE: Palette = {
  '--tg-theme-bg-color': '#F0F9FF',
  '--tg-theme-secondary-bg-color': '#FFFFFF',
  '--tg-theme-section-bg-color': '#FFFFFF',
  '--tg-theme-text-color': '#0A2E45',
  '--tg-theme-hint-color': '#475569',
  '--tg-theme-button-color': '#0369A1',
  '--tg-theme-button-text-color': '#FFFFFF',
}

/**
 * The background must stay dark, since `data-theme` follows its brightness and not the chosen
 * mode.
 */
export const WEB_DARK_PALETTE: Palette = {
  '--tg-theme-bg-color': '#0B1220',
  '--tg-theme-secondary-bg-color': '#16202E',
  '--tg-theme-section-bg-color': '#16202E',
  '--tg-theme-text-color': '#E6EDF3',
  '--tg-theme-hint-color': '#8B98A8',
  '--tg-theme-button-color': '#38BDF8',
  '--tg-theme-button-text-color': '#06121F',
}
