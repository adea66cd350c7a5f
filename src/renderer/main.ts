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
import { CLIENT_BUILD, CLIENT_VERSION } from '../version'
import App from './App.vue'
import { getAuthHeader, handleUnauthorized, initAuth, isAuthenticated, restoreAuthOnStartup } from './auth'
import { API_ORIGIN } from './lib/apiOrigin'
import { initBodyFlag } from './lib/bodyFlag'
import { createAppRouter, installAuthGuard, installSessionEndHandler } from './router'

/**
 * Runs in a turn of its own. Whatever notes where it was called from, as every request does, has the engine parse the
 * calling function again: at the module's own level that is the whole script.
 */
async function start(): Promise<void> {
  // The window is seen before the application stands in it: a dark one must not start white.
  initThemeMode()
  window.addEventListener('keydown', () => (document.documentElement.dataset.keys = ''), {
    capture: true,
    once: true,
  })

  setApiBase(API_ORIGIN)
  createApi(getAuthHeader)
  installEnglishInterface()
  void initInterfaceLanguage()
  setClientVersion(CLIENT_VERSION, CLIENT_BUILD)
  initBodyFlag({ query: 'match', storageKey: 'yvo_desktop_match', className: 'match' })

  const router = createAppRouter()
  installRouteChunkRecovery(router)
  installAuthGuard(router)
  installSessionEndHandler(router)
  installRouteNavigationIndicator(router)
  setUnauthorizedHandler(handleUnauthorized)

  // The letters of both languages come while the sign-in is looked up, not once there is something to draw.
  document.fonts.load('1em "Inter Variable"', 'Яz').catch(() => {})

  // The first navigation is judged by what is known of the sign-in, so the application waits for it, but not for long.
  try {
    await initAuth()
    await restoreAuthOnStartup(() => {
      if (router.currentRoute.value.path !== '/login' || !isAuthenticated()) return
      settingsQuery.ensure().catch(() => {})
      void router.replace('/')
    })
  } catch {
    // without a token the sign-in page opens
  }
  if (isAuthenticated()) settingsQuery.ensure().catch(() => {})

  const app = createVueApp({ render: () => h(InterfaceLanguageGate, null, { default: () => h(App) }) })
  installGlobalErrorHandling(app, window)
  app.use(router).mount('#app')
}

queueMicrotask(() => void start())
