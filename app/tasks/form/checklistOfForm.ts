import { sameId } from '@/core/text.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import type { Checklist, ChecklistMode, QuestMeta } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isCheckpoint, isFilled, metaOf } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { submit, type SaveOptions } from '../checklists/editing.ts'
import { locationText } from '../checklists/quests.ts'

const apiBase = 'tm2/checklists'

export const checklistIn = ({ attachements }: TaskEvent) =>
  attachements?.find(({ role }) => role === 'checklist')?.item as Checklist | undefined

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
 * A list that somebody goes on writing while others have changed the entry's: its items take the place of those that stand
 * there now, so that their answers stay.
 */
export function listOver(list: Checklist | undefined, own: Checklist | undefined): Checklist | undefined {
  if (!list?.ID || !own?.ID || sameId(list.ID, own.ID)) return list
  const quests = list.quests.map(quest => {
    const successor =
      own.quests.find(({ formerQuestID }) => quest.ID && sameId(formerQuestID, quest.ID)) ??
      own.quests.find(one => one.quest === quest.quest && one.questType === quest.questType)
    return { ...quest, ID: successor?.ID, formerQuestID: undefined }
  })
  return { ...list, ID: own.ID, formerChecklistID: undefined, quests }
}

/** Places, types, machines and tags. */
const ofOneHotel = {
  location: undefined,
  type: undefined,
  assetID: undefined,
  nfcID: undefined,
  nfcRequired: undefined,
  smartTagID: undefined,
  tagRequired: undefined,
} satisfies QuestMeta

/** A list as it begins in another hotel. Where a checkpoint is stays in words: many say nothing else. */
export const listElsewhere = (list: Checklist): Checklist => ({
  ...list,
  quests: list.quests.map(quest => ({
    ...quest,
    asset: undefined,
    meta: { ...metaOf(quest), ...ofOneHotel, ...(isCheckpoint(quest) && { locExtra: locationText(quest) }) },
  })),
})

interface Saved extends Pick<SaveOptions, 'subject' | 'isDraft' | 'transferResponses'> {
  mode: ChecklistMode
  /** The list as the entry has it to which the form's files belong. */
  own: Checklist | undefined
}

/**
 * Saves the checklist of a form. An entry has it among its files: whoever saves the form saves the list first, so that it
 * stands there by then.
 */
export function checklistSaver() {
  /** The copy that belongs to the draft alone. */
  let draft: { text: string; fileID: Id | undefined; ID: Checklist['ID']; madeOf: Checklist['ID'] } | undefined

  return async (uploadApi: UploadApi, list: Checklist | undefined, { mode, own, ...options }: Saved) => {
    const { subject, isDraft, transferResponses } = options
    const references = uploadApi.uploaded.filter(({ role }) => role === 'checklist')
    const [reference, ...others] = references
    if (!list?.quests.some(isFilled)) {
      // An entry that was once changed by way of a draft may have several.
      await uploadApi.removeMultiple(references.map(({ ID }) => ID))
      draft = undefined
      return
    }
    const text = JSON.stringify(list)
    // What becomes an entry of its own gets a list of its own: the former entry may be gone with all that it had. Answers
    // go with the list to which they were given.
    const isSame = reference && !draft && text === JSON.stringify(own)
    if (isSame && (isDraft || (subject.taskID && transferResponses))) return
    if (isDraft && draft?.text === text) return
    await uploadApi.removeMultiple(others.map(({ ID }) => ID))
    if (isDraft && draft && sameId(draft.fileID, reference?.ID) && draft.madeOf === list.ID) {
      const inPlace = { apiBase, subject, copyList: false, allowEmptyQuests: true, isDraft }
      await submit({ ...list, mode, ID: draft.ID }, inPlace)
      draft.text = text
      return
    }
    const { ID } = await submit({ ...list, mode }, { apiBase, ...options, allowEmptyQuests: isDraft })
    const file = await uploadApi.addReference({ type: 'checklist', ID }, 'checklist', {
      hidden: true,
      replaced: reference,
    })
    draft = isDraft ? { text, fileID: file?.ID, ID, madeOf: list.ID } : undefined
  }
}
