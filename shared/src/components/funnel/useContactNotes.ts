import { onBeforeUnmount, reactive, type Ref } from 'vue'
import { api, type CrmContact } from '@shared/api'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { onUserGone } from '@shared/lib/keptDrafts'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { warnBeforeSignOut, warnBeforeUnload } from '@shared/lib/unloadWarning'

/**
 * Notes that are typed but not saved yet, by the contact's id. They outlive the page: a note that could not be saved,
 * for example because the session had expired, is there again when the user comes back.
 */
const drafts = reactive(new Map<number, string>())
const saving = new Set<number>()
const saveAgain = new Set<number>()
warnBeforeUnload(() => drafts.size > 0)
// What is being saved arrives also after a sign-out.
warnBeforeSignOut(() => [...drafts.keys()].some((id) => !saving.has(id)))
onUserGone(() => drafts.clear())

const noteIn = (contacts: readonly CrmContact[], id: number) =>
  contacts.find((contact) => contact.id === id)?.note ?? ''

/**
 * The user's private notes on recruiters. A note is saved when its field loses focus, and when the user leaves the
 * page. `onSaved` is called with the saved text, so that the parent can update the contact.
 */
export function useContactNotes(
  contacts: Readonly<Ref<readonly CrmContact[]>>,
  onSaved: (id: number, note: string) => void,
) {
  const toast = useToast()
  const savedNote = (id: number) => noteIn(contacts.value, id)

  async function saveNote({ id }: Pick<CrmContact, 'id'>): Promise<void> {
    if (saving.has(id)) {
      saveAgain.add(id)
      return
    }
    const note = drafts.get(id)
    if (note === undefined) return
    if (note === savedNote(id)) {
      drafts.delete(id)
      return
    }
    const session = sessionEpoch.value
    saving.add(id)
    let isSaved = false
    try {
      await changeOnServer(
        () => api.patchCrmContact(id, { note }),
        async () => noteIn((await api.getFunnel()).contacts ?? [], id) === note,
      )
      isSaved = true
      if (session === sessionEpoch.value) {
        onSaved(id, note)
        if (drafts.get(id) === note) drafts.delete(id)
      }
    } catch (failure) {
      const texts = [t('Не удалось сохранить заметку.'), failureText(failure, '')]
      if (session === sessionEpoch.value) toast.error(texts.join(' ').trim())
    }
    saving.delete(id)
    if (saveAgain.delete(id) && isSaved) await saveNote({ id })
  }
  const opened = sessionEpoch.value
  // A page that is left with a key such as Alt+Left gets no `blur` event, so the last note is still unsaved.
  onBeforeUnmount(() => {
    if (opened !== sessionEpoch.value) return
    for (const id of drafts.keys()) void saveNote({ id })
  })

  return {
    noteOf: ({ id }: CrmContact) => drafts.get(id) ?? savedNote(id),
    type: ({ id }: CrmContact, text: string) => drafts.set(id, text),
    saveNote,
  }
}
