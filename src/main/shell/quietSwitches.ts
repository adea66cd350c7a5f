/** Turn off the browser's own prompts, offers and downloads, and its requests to its maker. */
export const QUIET_SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-background-mode',
  '--disable-component-update',
  '--disable-breakpad',
  '--disable-search-engine-choice-screen',
  '--disable-hang-monitor',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // Without it, the address of each link under the pointer covers a corner of the window.
  '--force-app-mode',
  `--disable-features=${[
    'MediaRouter',
    'OptimizationHints',
    'GlobalMediaControls',
    'AutofillServerCommunication',
    // A spare process for the next site; there is only one site.
    'SpareRendererForSitePerProcess',
    'NetworkTimeServiceQuerying',
  ].join()}`,
  // At every start it would ask its maker for updates of its parts, and who is signed in to it. It doesn't connect to
  // this port.
  '--component-updater=url-source=http://127.0.0.1:1',
  '--gaia-config-contents={"urls":{"gaia_url":{"url":"http://127.0.0.1:1"}}}',
  // Saves one process.
  '--enable-features=NetworkServiceInProcess2',
]

/** The browser's sandbox doesn't work for root. */
export const SANDBOX_SWITCHES = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
