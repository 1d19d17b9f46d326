import { sameId } from '@/core/text.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import type { Checklist, ChecklistMode, Quest, QuestMeta } from '@api/tasks/checklists.ts'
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
    const successor = successorIn(stored, quest)
    return { ...quest, ID: successor?.ID, formerQuestID: undefined }
  })
  return { ...list, ID: stored.ID, formerChecklistID: undefined, quests }
}

/** Returns the stored item that has replaced this one, or else one with the same text and type. */
function successorIn(stored: Checklist, quest: Quest): Quest | undefined {
  const successor = stored.quests.find(({ formerQuestID }) => quest.ID && sameId(formerQuestID, quest.ID))
  if (successor) return successor
  return stored.quests.find(({ quest: text, questType }) => text === quest.quest && questType === quest.questType)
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
export function checklistForOtherHotel(list: Checklist): Checklist {
  const quests = list.quests.map((quest): Quest => {
    const meta: QuestMeta = { ...metaOf(quest), ...withoutHotelSettings }
    if (isCheckpoint(quest)) meta.locExtra = locationText(quest)
    return { ...quest, asset: undefined, meta }
  })
  return { ...list, quests }
}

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
  /**
   * The copy of the checklist that belongs only to the draft: its content as JSON, the file that refers to it, and the
   * ID of the checklist that was copied.
   */
  let draftCopy: { json: string; fileID: Id | undefined; ID: Checklist['ID']; originalID: Checklist['ID'] } | undefined

  return async (uploadApi: UploadApi, list: Checklist | undefined, { mode, stored, ...options }: ChecklistContext) => {
    const { subject, isDraft, transferResponses } = options
    const files = uploadApi.uploaded.filter(({ role }) => role === 'checklist')
    if (!list?.quests.some(isFilled)) {
      // Remove all checklists of the form, since an entry that was edited by way of a draft may have several.
      await uploadApi.removeMultiple(files.map(({ ID }) => ID))
      draftCopy = undefined
      return
    }

    const [currentFile, ...duplicates] = files
    const json = JSON.stringify(list)
    const isStored = currentFile && !draftCopy && json === JSON.stringify(stored)
    // A new entry needs its own list, even an unchanged one: it may replace an entry that was deleted together with its
    // list. To drop the answers, a new list is needed, too: answers belong to the list for which they were given.
    const needsNewList = !isDraft && !(subject.taskID && transferResponses)
    if (isStored && !needsNewList) return
    if (isDraft && draftCopy?.json === json) return

    await uploadApi.removeMultiple(duplicates.map(({ ID }) => ID))
    const copy = draftCopy
    const isCopyOfList = copy && sameId(copy.fileID, currentFile?.ID) && copy.originalID === list.ID
    if (isDraft && isCopyOfList) {
      // Overwrite the copy, instead of adding one with every save of the draft.
      const saveOptions = { apiBase, subject, copyList: false, allowEmptyQuests: true, isDraft }
      await submitChecklist({ ...list, mode, ID: copy.ID }, saveOptions)
      copy.json = json
      return
    }

    const { ID } = await submitChecklist({ ...list, mode }, { apiBase, ...options, allowEmptyQuests: isDraft })
    const newFile = await uploadApi.addReference({ type: 'checklist', ID }, 'checklist', {
      hidden: true,
      replaced: currentFile,
    })
    draftCopy = isDraft ? { json, fileID: newFile?.ID, ID, originalID: list.ID } : undefined
  }
}
