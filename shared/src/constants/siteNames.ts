/** The name of the HH site in texts. */
export const HH_SITE = 'hh.ru'
