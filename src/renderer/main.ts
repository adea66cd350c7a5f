import '@shared/theme/tokens.css'
import '@shared/theme/base.css'
import { createApp as createVueApp, h } from 'vue'
import { createApi, setApiBase, setClientVersion, setUnauthorizedHandler } from '@shared/api'
import { initInterfaceLanguage, installEnglishInterface } from '@shared/i18n'
import InterfaceLanguageGate from '@shared/i18n/InterfaceLanguageGate.vue'
import { installGlobalErrorHandling } from '@shared/lib/errorHandling'
import { installRouteChunkRecovery } from '@shared/lib/routeChunkRecovery'
import { installRouteNavigationIndicator } from '@shared/lib/routeNavigationIndicator'
import { settingsQuery } from '@shared/lib/serverQueries'
import { initThemeMode } from '@shared/theme'
import { guardPresses } from '@shared/utils/guardPresses'
import { CLIENT_BUILD, CLIENT_VERSION } from '../version'
import App from './App.vue'
import { getAuthHeader, handleUnauthorized, initAuth, isAuthenticated, restoreAuthOnStartup } from './auth'
import { API_ORIGIN } from './lib/apiOrigin'
import { initBodyFlag } from './lib/bodyFlag'
import { createAppRouter, installAuthGuard, installSessionEndHandler } from './router'

/**
 * Called from a microtask to start faster. Every request records a stack trace, for which the engine parses the calling
 * function again. At the top level of the module that would be the whole bundle.
 */
async function start(): Promise<void> {
  // First of all, because the window is already visible: in the dark theme it would flash white.
  initThemeMode()
  window.addEventListener('keydown', () => (document.documentElement.dataset.keys = ''), {
    capture: true,
    once: true,
  })
  guardPresses()

  setApiBase(API_ORIGIN)
  createApi(getAuthHeader)
  installEnglishInterface()
  void initInterfaceLanguage()
  setClientVersion(CLIENT_VERSION, CLIENT_BUILD)
  initBodyFlag({ query: 'match', storageKey: 'yvo_desktop_match', className: 'match' })

  const router = createAppRouter()
  installRouteChunkRecovery(router)
  // Before the auth guard, which may have to wait for the service.
  installRouteNavigationIndicator(router)
  installAuthGuard(router)
  installSessionEndHandler(router)
  setUnauthorizedHandler(handleUnauthorized)

  // The auth guard must know whether the user is signed in before the first page opens.
  try {
    await initAuth()
    const restored = restoreAuthOnStartup(() => {
      if (router.currentRoute.value.path !== '/login' || !isAuthenticated()) return
      settingsQuery.ensure().catch(() => {})
      void router.replace('/')
    })
    // Loads the fonts of both alphabets while the sign-in is being checked, so that the first page has them.
    document.fonts.load('1em "Inter Variable"', 'Яz').catch(() => {})
    await restored
  } catch {
    // The user isn't signed in, and the auth guard opens the sign-in page.
  }
  if (isAuthenticated()) settingsQuery.ensure().catch(() => {})

  const app = createVueApp({ render: () => h(InterfaceLanguageGate, null, { default: () => h(App) }) })
  installGlobalErrorHandling(app, window)
  app.use(router).mount('#app')
}

queueMicrotask(() => void start())
