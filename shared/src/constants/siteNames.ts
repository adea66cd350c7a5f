/** The HH board's web name, as texts show it. */
export const HH_SITE = 'hh.ru'
