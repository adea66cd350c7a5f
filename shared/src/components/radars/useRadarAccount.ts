import { computed, reactive, watch } from 'vue'
import type { Radar } from '@shared/api'
import { useLaunchAccount } from '@shared/components/launch/useLaunchAccount'
import { useLoad } from '@shared/composables/useLoad'
import { useResumeList } from '@shared/composables/useResumeList'
import { resumeId } from '@shared/lib/resumeSelection'
import { dashboardQuery } from '@shared/lib/serverQueries'

/** What can keep the radars of the active HH account from applying: its pause after the job board's limit, and its resumes. */
export function useRadarAccount() {
  const account = useLaunchAccount()
  const dashboard = useLoad(
    () => dashboardQuery.refresh(),
    () => '',
    { perHhAccount: true },
  )
  watch(
    () => dashboard.data,
    (now) => (account.dashboard = now),
  )
  const resumes = useResumeList()
  void dashboard.load()
  void resumes.load()

  /** The resume of this radar has been deleted or hidden. While no list is known, none counts as gone. */
  function isResumeGone({ mode, selected_resume_url: chosen }: Radar): boolean {
    const items = resumes.data?.items ?? []
    if (mode !== 'apply' || !chosen || !items.length) return false
    return !items.some(({ url }) => resumeId(url) === resumeId(chosen))
  }

  return reactive({
    account,
    isResumeGone,
    /** Why no radar can apply: the account has no resume, or HH has blocked them all. */
    resumeProblem: computed(() => (resumes.data?.blockReason ? resumes.data.problem : null)),
    /** Call it after a run, which may have reached a limit. */
    refreshLimits: dashboard.refresh,
    /** Call it when the user may have changed a resume on HH. */
    refreshResumes: resumes.refresh,
  })
}
