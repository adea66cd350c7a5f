import type { WritingContent, WritingDraft } from '@/lib/SidecarClient'
import { writingContent } from '@/lib/writingContent'
import type { WritingAction, WritingGenerateRequest, WritingGenerateResponse } from '@shared/api'
import { plainCopy } from '@shared/utils/plainCopy'

export type RewriteInstruction = NonNullable<WritingGenerateRequest['instruction']>

/** A proposal of the AI. Nothing changes until the user applies it. */
export interface WritingProposal {
  response: WritingGenerateResponse
  /** The document for which the proposal was requested, as it was then. */
  source: WritingDraft
  /** The number of changes to the document at that time (`edit` in `useOpenDraft`). */
  edit: number
  /**
   * The ids for new documents that are made from this proposal. They are fixed, so that a repeated request doesn't
   * create a second document.
   */
  postIds: string[]
  /** The ids in `postIds` whose documents have been created. */
  savedPosts: string[]
}

export function generateRequest(
  requestId: string,
  action: WritingAction,
  instruction: RewriteInstruction,
  draft: WritingDraft,
  withResume: boolean,
): WritingGenerateRequest {
  const { format, language, tone, topic, audience, goal, style_sample, sources, outline } = draft
  return {
    request_id: requestId,
    action,
    ...(action === 'rewrite' && { instruction }),
    format,
    language,
    tone,
    topic,
    audience,
    goal,
    style_sample,
    sources,
    outline,
    current_text: draft.body_markdown,
    include_active_resume: withResume,
  }
}

/** Returns whether the answer contains what was requested. */
export function isComplete({ action, result }: WritingGenerateResponse): boolean {
  switch (action) {
    case 'ideas':
      return Array.isArray(result?.ideas)
    case 'outline':
      return Array.isArray(result?.sections)
    case 'repurpose':
      return Array.isArray(result?.posts)
    default:
      return typeof result?.body_markdown === 'string'
  }
}

/** Returns the content of the document with the proposal applied. Null for posts, which become new documents. */
export function proposedContent({ response, source }: WritingProposal): WritingContent | null {
  const { action, result, used_sources: sources } = response
  const content = { ...writingContent(source), sources: plainCopy(sources ?? source.sources) }
  if (!result || action === 'repurpose') return null
  if (action === 'ideas') return { ...content, ideas: plainCopy(result.ideas ?? []) }
  // Keep the user's title if the AI hasn't proposed any.
  const title = result.title || content.title
  if (action === 'outline') return { ...content, title, outline: outlineText(result.sections ?? []) }
  return {
    ...content,
    title,
    body_markdown: result.body_markdown ?? '',
    review_items: plainCopy(result.review_items ?? []),
  }
}

const outlineText = (sections: { heading: string; points: string[] }[]) =>
  sections
    .map(({ heading, points }) => [heading, ...points.map((point) => `- ${point}`)].join('\n'))
    .join('\n\n')

/** Returns the content for a new document with one of the posts that the AI has made from an article. */
export function postContent({ response, source }: WritingProposal, index: number): WritingContent | null {
  const post = response.result?.posts?.[index]
  if (response.action !== 'repurpose' || !post) return null
  return {
    ...writingContent(source),
    format: 'post',
    topic: post.title,
    title: post.title,
    body_markdown: post.body_markdown,
    review_items: plainCopy(post.review_items),
    sources: plainCopy(response.used_sources ?? source.sources),
    source_draft_id: source.id,
    ideas: [],
    outline: '',
  }
}
