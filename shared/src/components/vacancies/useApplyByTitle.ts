import { useSafeNavigate } from '@shared/composables/useSafeNavigate'

/** Opens the launch page with a search for this title. The user starts the run there. */
export function useApplyByTitle(): (title: string) => void {
  const navigate = useSafeNavigate()
  return (title) => navigate(`/platform?q=${encodeURIComponent(title)}`)
}
