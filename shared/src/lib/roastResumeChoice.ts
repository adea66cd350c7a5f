import { quietly } from '@shared/utils/quietly'
import { type AnalysisScope, isAnalysisScopeActive, scopeKey } from './resumeAnalysisStorage'

const STORAGE_PREFIX = 'roastResume:v2'

const keyOf = (scope: AnalysisScope) => `${STORAGE_PREFIX}:${scopeKey(scope)}`

/** Returns the address of the resume that the user last chose to have reviewed, or null. */
export function loadRoastResume(scope: AnalysisScope | null): string | null {
  if (!isAnalysisScopeActive(scope)) return null
  return quietly(() => localStorage.getItem(keyOf(scope))) || null
}

export function saveRoastResume(scope: AnalysisScope | null, url: string | null): void {
  if (!isAnalysisScopeActive(scope)) return
  quietly(() => {
    if (url) localStorage.setItem(keyOf(scope), url)
    else localStorage.removeItem(keyOf(scope))
  })
}
