import { sameId } from '@/core/text.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import type { Checklist, ChecklistMode, QuestMeta } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isCheckpoint, isFilled, metaOf } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { submitChecklist, type SaveOptions } from '../checklists/editing.ts'
import { locationText } from '../checklists/quests.ts'

const apiBase = 'tm2/checklists'

export const checklistIn = ({ attachements }: TaskEvent) =>
  attachements?.find(({ role }) => role === 'checklist')?.item as Checklist | undefined

/**
 * Returns the checklist of a draft with the item IDs of the entry that the draft changes, since answers belong to
 * those.
 */
export function checklistOfDraft(draft: Checklist | undefined, stored: Checklist | undefined): Checklist | undefined {
  if (!draft || !stored || sameId(draft.ID, stored.ID)) return draft
  const quests = draft.quests.map(quest => ({ ...quest, ID: quest.formerQuestID, formerQuestID: undefined }))
  return { ...draft, ID: stored.ID, formerChecklistID: undefined, quests }
}

/**
 * Adapts the form's checklist after a colleague has saved another version: its items get the IDs of those that they
 * replace, so that their answers are kept.
 */
export function rebaseChecklist(list: Checklist | undefined, stored: Checklist | undefined): Checklist | undefined {
  if (!list?.ID || !stored?.ID || sameId(list.ID, stored.ID)) return list
  const quests = list.quests.map(quest => {
    const successor =
      stored.quests.find(({ formerQuestID }) => quest.ID && sameId(formerQuestID, quest.ID)) ??
      stored.quests.find(storedQuest => storedQuest.quest === quest.quest && storedQuest.questType === quest.questType)
    return { ...quest, ID: successor?.ID, formerQuestID: undefined }
  })
  return { ...list, ID: stored.ID, formerChecklistID: undefined, quests }
}

/** Settings that are only valid in one hotel. */
const withoutHotelSettings = {
  location: undefined,
  type: undefined,
  assetID: undefined,
  nfcID: undefined,
  nfcRequired: undefined,
  smartTagID: undefined,
  tagRequired: undefined,
} satisfies QuestMeta

/**
 * Returns a checklist for use in another hotel. Checkpoints keep their location as text: many consist of nothing else.
 */
export const checklistForOtherHotel = (list: Checklist): Checklist => ({
  ...list,
  quests: list.quests.map(quest => ({
    ...quest,
    asset: undefined,
    meta: { ...metaOf(quest), ...withoutHotelSettings, ...(isCheckpoint(quest) && { locExtra: locationText(quest) }) },
  })),
})

interface ChecklistContext extends Pick<SaveOptions, 'subject' | 'isDraft' | 'transferResponses'> {
  mode: ChecklistMode
  /** The checklist that is stored with the entry to which the form's files belong. */
  stored: Checklist | undefined
}

/**
 * Returns a function that saves the checklist of a form. A checklist is stored as a file of its entry, so it has to be
 * saved before the form.
 */
export function checklistSaver() {
  /** The copy of the checklist that belongs only to the draft. */
  let draft: { text: string; fileID: Id | undefined; ID: Checklist['ID']; madeOf: Checklist['ID'] } | undefined

  return async (uploadApi: UploadApi, list: Checklist | undefined, { mode, stored, ...options }: ChecklistContext) => {
    const { subject, isDraft, transferResponses } = options
    const references = uploadApi.uploaded.filter(({ role }) => role === 'checklist')
    const [reference, ...duplicates] = references
    if (!list?.quests.some(isFilled)) {
      // Remove all checklists of the form, since an entry that was edited by way of a draft may have several.
      await uploadApi.removeMultiple(references.map(({ ID }) => ID))
      draft = undefined
      return
    }
    const text = JSON.stringify(list)
    // An unchanged list needn't be saved, except for a new entry, which needs its own: it may replace an entry that was
    // deleted together with its list. To drop the answers, a new list is needed, too: answers belong to the list for
    // which they were given.
    const isSame = reference && !draft && text === JSON.stringify(stored)
    if (isSame && (isDraft || (subject.taskID && transferResponses))) return
    if (isDraft && draft?.text === text) return
    await uploadApi.removeMultiple(duplicates.map(({ ID }) => ID))
    if (isDraft && draft && sameId(draft.fileID, reference?.ID) && draft.madeOf === list.ID) {
      const inPlace = { apiBase, subject, copyList: false, allowEmptyQuests: true, isDraft }
      await submitChecklist({ ...list, mode, ID: draft.ID }, inPlace)
      draft.text = text
      return
    }
    const { ID } = await submitChecklist({ ...list, mode }, { apiBase, ...options, allowEmptyQuests: isDraft })
    const file = await uploadApi.addReference({ type: 'checklist', ID }, 'checklist', {
      hidden: true,
      replaced: reference,
    })
    draft = isDraft ? { text, fileID: file?.ID, ID, madeOf: list.ID } : undefined
  }
}
