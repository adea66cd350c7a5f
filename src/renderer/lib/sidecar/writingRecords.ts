/** Records of the LinkedIn writing studio. The sidecar stores its documents. */

export interface WritingSource {
  id: string
  /** "manual", "linkedin_profile", or what the service names. */
  kind: string
  label: string
  text: string
}

/**
 * The part of a document that the user and the AI edit. It is compared as JSON, so the order of the fields matters.
 */
export interface WritingContent {
  format: 'article' | 'post'
  language: 'ru' | 'en'
  tone: 'professional' | 'personal' | 'analytical'
  topic: string
  audience: string
  goal: string
  style_sample: string
  sources: WritingSource[]
  ideas: { title: string; angle: string }[]
  outline: string
  title: string
  body_markdown: string
  review_items: { text: string; reason: string }[]
  source_draft_id: string | null
}

export interface WritingDraft extends WritingContent {
  /** A random UUID made by the window. */
  id: string
  owner_id: number
  schema_version: number
  /** 0 until the sidecar has confirmed the document once. */
  revision: number
  reviewed_revision: number | null
  archived_at: string | null
  created_at: string
  updated_at: string
}

export interface WritingDraftPage {
  owner_id: number
  drafts: WritingDraft[]
  total: number
}

export interface WritingListFilters {
  search?: string
  format?: string
  archived?: boolean
  offset?: number
}

export interface WritingVersion {
  version: number
  /** "created", "manual", "before_ai", "before_restore" or "restored". */
  reason: string
  created_at: string
}

export interface WritingVersionPage {
  owner_id: number
  versions: WritingVersion[]
  total: number
  /** The document in the requested version. */
  draft?: (Partial<WritingContent> & Pick<WritingContent, 'title' | 'body_markdown'>) | null
}

export interface PublicationAttempt {
  owner_id: number
  draft_id: string
  /** A random UUID made by the window for each attempt. */
  request_id: string
  revision: number
  phase:
    | 'preparing'
    | 'running'
    | 'submitting'
    | 'prepared'
    | 'published'
    /** It may have been published; there was no confirmation. */
    | 'unknown'
    | 'failed'
    | 'cancelled'
  error?: string | null
  updated_at: string
  author?: string
  profile_url?: string
  url?: string | null
  /** Exactly what will be sent. */
  snapshot: { format: 'article' | 'post'; title: string; text: string; body: string }
}
