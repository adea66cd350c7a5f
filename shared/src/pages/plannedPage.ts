import { defineComponent, h } from 'vue'
import PlannedPage from './PlannedPage.vue'

/** What stands at an address whose page this version does not have yet. */
export function plannedPage(name: () => string) {
  return defineComponent({ name: 'PlannedPage', render: () => h(PlannedPage, { name: name() }) })
}
