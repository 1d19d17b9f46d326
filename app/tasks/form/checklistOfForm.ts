import { sameId } from '@/core/text.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { Checklist, ChecklistMode, ChecklistSubject } from '@api/checklists.ts'
import { isFilled } from '@api/quests.ts'
import { ref, shallowRef } from 'vue'
import { submit } from '../checklists/editing.ts'

const apiBase = 'tm2/checklists'
const referencesIn = ({ uploaded }: UploadApi) => uploaded.filter(({ role }) => role === 'checklist')
const referenceIn = (uploadApi: UploadApi) => referencesIn(uploadApi)[0]

/**
 * The list of a draft as one of the entry that the draft changes: answers belong to the entry's own items, so each goes
 * by the number that it has there.
 */
export function continuedList(kept: Checklist | undefined, own: Checklist | undefined): Checklist | undefined {
  if (!kept || !own || sameId(kept.ID, own.ID)) return kept
  const quests = kept.quests.map(quest => ({ ...quest, ID: quest.formerQuestID, formerQuestID: undefined }))
  return { ...kept, ID: own.ID, formerChecklistID: undefined, quests }
}

/**
 * The checklist of a form. It is kept apart from the entry, which has it among its files: whoever saves the form saves it
 * first.
 */
export function checklistOfForm() {
  const checklist = shallowRef<Checklist>()
  /** Whether the answers that were given already count for the changed list, too. */
  const keepsAnswers = ref(true)
  /** As it is known to the entry that the form began with. */
  let known = ''
  let isOwn = true
  /** The copy that belongs to the draft alone. */
  let draft: { text: string; reference: AttachmentRecord | undefined; ID: Checklist['ID'] } | undefined

  const written = () => (checklist.value ? JSON.stringify(checklist.value) : '')

  async function hang(uploadApi: UploadApi, saved: Checklist): Promise<AttachmentRecord | undefined> {
    const item = { type: 'checklist', ID: saved.ID }
    return uploadApi.addReference(item, 'checklist', { hidden: true, replaced: referenceIn(uploadApi) })
  }

  return {
    checklist,
    keepsAnswers,
    written,
    /** What an entry, or a template, brings along. The list of a template is copied with the first save. */
    begin(next: Checklist | undefined, isOfEntry: boolean) {
      checklist.value = next
      known = written()
      isOwn = isOfEntry
      draft = undefined
    },
    isChanged: () => written() !== known,

    /** Before the form is saved: among its files stands what it shows. */
    async save(uploadApi: UploadApi, subject: ChecklistSubject, mode: ChecklistMode, isDraft: boolean) {
      const reference = referenceIn(uploadApi)
      const list = checklist.value && { ...checklist.value, mode }
      if (!list?.quests.some(isFilled)) {
        // An entry that was once changed by way of a draft may have several.
        await uploadApi.removeMultiple(referencesIn(uploadApi).map(({ ID }) => ID))
        draft = undefined
        return
      }
      const text = written()
      if (isOwn && reference && !draft && text === known) return
      if (isDraft && draft?.text === text) return
      if (isDraft && draft && draft.reference === reference) {
        await submit({ ...list, ID: draft.ID }, { apiBase, subject, copyList: false, allowEmptyQuests: true, isDraft })
        draft.text = text
        return
      }
      const saved = await submit(list, {
        apiBase,
        subject,
        allowEmptyQuests: isDraft,
        isDraft,
        transferResponses: keepsAnswers.value,
      })
      const hung = await hang(uploadApi, saved)
      draft = isDraft ? { text, reference: hung, ID: saved.ID } : undefined
    },
  }
}
