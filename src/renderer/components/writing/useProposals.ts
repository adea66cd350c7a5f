/*
 * Takes the open document from a request to a stored result. `generate` saves the document, sends
 * that text and holds the checked answer in `proposal` with the edit number it was made for.
 * Applying needs that number to be unchanged, whereas a copy or a single post can still be saved
 * after further typing. `awaited` ties the steps together: cancelling or a change of owner clears
 * it, and an answer whose id no longer matches is dropped.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { WritingContent } from '@/lib/SidecarClient'
import { writingContentKey } from '@/lib/writingContent'
import { explain } from '@/lib/writingErrors'
import type { api, WritingAction } from '@shared/api'
import {
  generateRequest,
  isComplete,
  postContent,
  proposedContent as contentOf,
  type RewriteInstruction,
  type WritingProposal,
} from './proposal'
import type { OpenDraft } from './useOpenDraft'

/**
 * If `applyContent` or `saveCopy` resolves to false, the proposal is kept, so the user can try
 * again.
 */
interface Documents {
  busy: () => boolean
  includeResume: () => boolean
  saveCopy: (content: WritingContent, id?: string) => Promise<boolean>
  applyContent: (content: WritingContent, expectedEdit: number) => Promise<boolean>
  generate: typeof api.linkedinWriting
}

/**
 * Asks the AI for proposals for the open document. There is one request at a time, and its result is kept until the
 * user applies or closes it.
 */
export function useProposals(open: OpenDraft, documents: Documents) {
  const { draft, edit, error, notice } = open
  const proposal = shallowRef<WritingProposal | null>(null)
  const proposalStale = computed(() => proposal.value !== null && proposal.value.edit !== edit.value)
  const generating = ref(false)
  /** The id of the request whose answer is expected; empty if there is none. */
  let awaited = ''
  let abort: AbortController | null = null

  async function generate(action: WritingAction, instruction: RewriteInstruction = 'clarify'): Promise<void> {
    if (generating.value || documents.busy() || !draft.value || !open.checkOwner()) return
    const requestId = crypto.randomUUID()
    const isAwaited = () => awaited === requestId
    const isOwner = open.captureOwner()
    generating.value = true
    awaited = requestId
    try {
      if (!(await open.flush()) || !isOwner() || !isAwaited()) return
      const source = draft.value
      const missing = missingFor(action, source)
      if (missing !== null) {
        // An empty message leaves the error that is already shown.
        error.value = missing || error.value
        return
      }
      // Read after the save and before the request, so the number belongs to the text in `source`.
      // If it is 4 here and an edit makes it 5, `proposalStale` becomes true.
      const sentEdit = edit.value
      abort = new AbortController()
      error.value = notice.value = ''
      proposal.value = null
      const isCurrent = () => open.matches(source) && isAwaited()
      const request = generateRequest(requestId, action, instruction, source, documents.includeResume())
      try {
        const response = await documents.generate(request, { signal: abort.signal })
        if (!isCurrent()) return
        if (!response.ok) open.report(explain(response.error ?? ''))
        else if (response.request_id !== requestId || response.action !== action || !isComplete(response)) {
          open.report(explain('invalid_ai_output'))
        } else {
          // The ids are chosen once per proposal, so repeating a failed save of a post passes the
          // same id again.
          const postIds = Array.from({ length: 3 }, () => crypto.randomUUID())
          proposal.value = { response, source, edit: sentEdit, postIds, savedPosts: [] }
        }
      } catch (failure) {
        if (isCurrent()) open.report(explain(failure))
      }
    } finally {
      // After a cancellation a newer request may already be running. Its id, controller and flag
      // must survive the end of this one.
      if (isAwaited()) {
        awaited = ''
        abort = null
        generating.value = false
      }
    }
  }

  function cancelGeneration(): void {
    // The aborted request rejects. With the id cleared, `isCurrent` is false, and the rejection
    // isn't shown as an error.
    awaited = ''
    abort?.abort()
    abort = null
    generating.value = false
    notice.value = 'Результат больше не ожидается.'
  }

  const proposedContent = () => (proposal.value ? contentOf(proposal.value) : null)

  async function applyProposal(): Promise<boolean> {
    const content = proposedContent()
    if (!proposal.value || proposalStale.value || !content) return false
    // The proposal stays after a failure, so `onCaughtUp` can still recognise it in the stored
    // document.
    if (!(await documents.applyContent(content, proposal.value.edit))) return false
    proposal.value = null
    edit.value++
    return true
  }

  async function saveProposalCopy(): Promise<boolean> {
    const content = proposedContent()
    return content !== null && documents.saveCopy(content, proposal.value?.postIds[0])
  }

  async function savePost(index: number): Promise<void> {
    const held = proposal.value
    const id = held?.postIds[index]
    const content = held && postContent(held, index)
    if (!id || !content || held.savedPosts.includes(id)) return
    // Saving another post meanwhile replaces the proposal object but keeps its response, so the
    // responses are compared. The id is added to the current list, not to the one in `held`: if
    // post 0 was saved while post 1 was under way, both ids remain.
    if (!(await documents.saveCopy(content, id)) || proposal.value?.response !== held.response) return
    proposal.value = { ...proposal.value, savedPosts: [...proposal.value.savedPosts, id] }
  }

  // The proposal was applied, but the answer was lost. The newly loaded document shows it.
  open.onCaughtUp((stored) => {
    const content = proposedContent()
    if (content && writingContentKey(content) === writingContentKey(stored)) proposal.value = null
  })
  open.onOwnerChange(() => {
    cancelGeneration()
    proposal.value = null
  })
  onScopeDispose(() => abort?.abort())

  return {
    proposal,
    proposalStale,
    generating,
    generate,
    cancelGeneration,
    proposedContent,
    applyProposal,
    saveProposalCopy,
    savePost,
  }
}

/**
 * Returns a message about what the user has to enter before the request. Null if nothing is missing; an empty text if
 * the request is impossible and no message is needed.
 */
function missingFor(
  action: WritingAction,
  { topic, body_markdown: body, format }: Pick<WritingContent, 'topic' | 'body_markdown' | 'format'>,
): string | null {
  // Spaces alone count as missing.
  if (['draft', 'outline'].includes(action) && !topic.trim()) return 'Укажите тему или выберите идею.'
  if (['rewrite', 'repurpose'].includes(action) && !body.trim()) return 'Сначала добавьте текст.'
  // Only an article can be repurposed. For a post, the empty text stops `generate` without a new
  // message.
  return action === 'repurpose' && format !== 'article' ? '' : null
}
