import { createApp } from 'vue'
import { createRouter, createWebHashHistory } from 'vue-router'
import { initThemeMode } from '@shared/theme'
import '@shared/theme/tokens.css'
import '@shared/theme/base.css'
import { showForcedStates } from './components/gallery/forcedStates'
import GalleryPage from './pages/GalleryPage.vue'

// Served by the development server alone, at /gallery.html: the build knows only index.html.
const router = createRouter({
  history: createWebHashHistory(),
  routes: [{ path: '/:rest(.*)', component: GalleryPage }],
})

initThemeMode()
createApp(GalleryPage).use(router).mount('#app')
showForcedStates()
