/*
 * Mounts a small Vue app that switches between three component pages by the hash part of the
 * address, so one HTML page serves them all. The setup of theme, root element and presses runs
 * before the mount, and the forced states come after it.
 */
import '@shared/theme/tokens.css'
import '@shared/theme/base.css'
import { createApp, h } from 'vue'
import { createRouter, createWebHashHistory, RouterView } from 'vue-router'
import { initThemeMode } from '@shared/theme'
import { guardPresses } from '@shared/utils/guardPresses'
import ApplySettingsSample from './components/gallery/ApplySettingsSample.vue'
import { showForcedStates } from './components/gallery/forcedStates'
import SamplePage from './components/gallery/SamplePage.vue'
import GalleryPage from './pages/GalleryPage.vue'

// For developers: only the development server has this page, at /gallery.html. The build leaves it out.
const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    { path: '/', component: GalleryPage },
    { path: '/sample', component: SamplePage },
    { path: '/apply-settings', component: ApplySettingsSample },
  ],
})

initThemeMode()
// The attribute goes on the root element, outside the mount point, so Vue's rendering leaves it
// alone.
document.documentElement.dataset.keys = ''
guardPresses()
createApp(() => h('main', { class: 'content is-wide' }, h(RouterView)))
  .use(router)
  .mount('#app')
showForcedStates()
