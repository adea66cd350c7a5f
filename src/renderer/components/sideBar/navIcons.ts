/** The sidebar's own pictures, in the manner of the shared icons. */
export const NAV_ICONS = {
  dashboard: 'M4.5 4.5h6v8h-6z M13.5 4.5h6v4.5h-6z M4.5 15.5h6v4h-6z M13.5 12h6v7.5h-6z',
  play: 'M8 5.5v13L18.5 12 8 5.5Z',
  search: 'M4.5 11a6.5 6.5 0 1 0 13 0a6.5 6.5 0 1 0 -13 0 M15.8 15.8L20 20',
  funnel: 'M4 6.5h16 M7 12h10 M10.2 17.5h3.6',
  linkedin:
    'M6 4.5h12A1.5 1.5 0 0 1 19.5 6v12a1.5 1.5 0 0 1-1.5 1.5H6A1.5 1.5 0 0 1 4.5 18V6A1.5 1.5 0 0 1 6 4.5Z M8.5 11v5 M8.5 8v.01 M12 16v-5 M12 13a2 2 0 0 1 4 0v3',
  fire: 'M12.2 3.5c.4 3.4 5.3 5 5.3 10a5.5 5.5 0 0 1-11 0c0-2.2 1-3.7 2.2-4.8.2 1.6.8 2.5 1.8 2.8-.4-3 .2-5.8 1.7-8Z',
  user: 'M8.2 8a3.8 3.8 0 1 0 7.6 0a3.8 3.8 0 1 0 -7.6 0 M4.5 19.8c.9-3.4 3.7-5.3 7.5-5.3s6.6 1.9 7.5 5.3',
  settings:
    'M4 7h9M17 7h3M4 17h3M11 17h9 M13 7a2 2 0 1 0 4 0a2 2 0 1 0 -4 0 M7 17a2 2 0 1 0 4 0a2 2 0 1 0 -4 0',
  tasks: 'M12 4l8.5 4.3-8.5 4.3-8.5-4.3L12 4Z M3.5 12.2l8.5 4.3 8.5-4.3 M3.5 16l8.5 4.3L20.5 16',
  update: 'M12 4v11 M7.5 10.8L12 15.3l4.5-4.5 M5 19.5h14',
  leave: 'M14 4.5H7A1.5 1.5 0 0 0 5.5 6v12A1.5 1.5 0 0 0 7 19.5h7 M10.5 12H20 M16.5 8.5L20 12l-3.5 3.5',
} as const

/**
 * The names follow the keys of `NAV_ICONS`, so a new picture extends this union by itself, and
 * removing one turns its remaining typed uses into compile errors. `as const` doesn't affect the
 * names: it makes the entries readonly and keeps their paths as literals. A value may hold several
 * subpaths, one per `M`; `dashboard` has four.
 */
export type NavIconName = keyof typeof NAV_ICONS
