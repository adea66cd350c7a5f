import { reactive, watch } from 'vue'
import { useRoute } from 'vue-router'
import { useWaitingState } from '@shared/components/linkedinProfile/useWaitingState'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { useEntryWrites } from './useEntryWrites'
import { useImportSource } from './useImportSource'
import { useProfileDraft } from './useProfileDraft'
import { useSectionWrites } from './useSectionWrites'

/** The state of the import page, one composable for each duty. The page's parts get all of it as `page`. */
export function useResumeImport() {
  const page = useWaitingState('import', createImport)
  page.checkSource()
  return page
}

function createImport() {
  const route = useRoute()
  const { path } = route
  const source = useImportSource()
  const draft = useProfileDraft(source)
  const sections = useSectionWrites(draft)
  const entries = useEntryWrites(draft)

  function startAfresh(): void {
    draft.reset()
    sections.reset()
  }
  let lastQuery = source.query.value
  function checkSource(): void {
    // The address changes also when the user leaves the page.
    if (route.path !== path || source.query.value === lastQuery) return
    lastQuery = source.query.value
    startAfresh()
  }
  watch(source.query, checkSource)
  watch(sessionEpoch, startAfresh, { flush: 'sync' })

  return reactive({ source, draft, sections, entries, checkSource, isWaiting: draft.isWaiting })
}

export type ResumeImport = ReturnType<typeof createImport>
