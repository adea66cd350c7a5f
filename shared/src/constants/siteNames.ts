/** The name of the HH site in texts. */
export const HH_SITE = 'hh.ru'
/** Where the service collects vacancies from other channels. They have no page there that could be opened. */
export const COLLECTION_SITE = 'feed.zelvora.example'
