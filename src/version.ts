/** The one place that names this release; host, window and package read it from here. */
export const CLIENT_VERSION = '1.1.24'
export const CLIENT_BUILD = 'e1a24c57e4d6'
