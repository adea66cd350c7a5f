import { reactive } from 'vue'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import type { WritingDraft } from './SidecarClient'

/** What is going to be part of a document of the writing studio. */
interface UnfinishedWriting {
  /** The fact that the user is typing. */
  fact: string
  /** The user's LinkedIn profile: it is being read, or it waits until its document is open again. */
  profile: 'reading' | { text: string } | null
}

/** By document. It is kept while the user does something else, until they sign out. */
const unfinished = reactive(new Map<WritingDraft['id'], UnfinishedWriting>())

export const unfinishedWriting = (id: WritingDraft['id'] = ''): Readonly<UnfinishedWriting> | undefined =>
  unfinished.get(id)

/** The same to be changed. */
export function editUnfinishedWriting(id: WritingDraft['id']): UnfinishedWriting {
  if (!unfinished.has(id)) unfinished.set(id, { fact: '', profile: null })
  return unfinished.get(id)!
}

/** The user goes on in a copy of the document. */
export function moveUnfinishedWriting(from: WritingDraft['id'], to: WritingDraft['id']): void {
  const moved = unfinished.get(from)
  if (moved) unfinished.set(to, moved)
  unfinished.delete(from)
}

export const isProfileBeingRead = (): boolean =>
  [...unfinished.values()].some(({ profile }) => profile === 'reading')

export const clearUnfinishedWriting = (): void => unfinished.clear()

warnBeforeDraftLoss(() => [...unfinished.values()].some(({ fact }) => fact.trim() !== ''))
