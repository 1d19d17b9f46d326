import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { QuestResponse } from '../../../api/tasks/checklists.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import type { ShowFollowUp } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { itemOf } from '../../entries/entry.ts'
import { findByItem } from '../../entries/entryKinds.ts'
import { findTemplate } from '../../entries/templates/records.ts'
import { mayRead } from '../rights.ts'
import { taskEvents } from './record.ts'
import { findOccurrence } from '../rows.ts'

/** Returns a linked task in its current state, if the user may read it. */
function linkedEvent(db: Database, userID: number, item: unknown): TaskEvent | undefined {
  const { taskID, dayID } = (item ?? {}) as { taskID?: unknown; dayID?: unknown }
  const occurrence = taskID ? findOccurrence(db, Number(taskID), Number(dayID ?? 0)) : undefined
  return occurrence && mayRead(db, occurrence, userID) ? taskEvents(db, userID, [occurrence])[0] : undefined
}

/** Returns a linked entry without occurrences, such as a post, if the user may read it. */
function linkedPost(db: Database, userID: number, { type, ID }: { type: unknown; ID: unknown }) {
  const entry = findByItem(db, { type, ID, taskID: 0, dayID: 0 })
  if (!entry?.mayRead(userID)) return undefined
  const { title, createrID, createTime } = entry
  return { ...itemOf(entry), ID: entry.ID, title, createrID, createTime }
}

/** Returns the linked template for a follow-up. */
function linkedTemplate(db: Database, userID: number, templateID: unknown) {
  const template = findTemplate(db, userID, Number(templateID))
  return template && { ID: template.ID, title: template.title, itemType: template.itemType }
}

export const createFollowUpLoader =
  (db: Database, userID: number): ShowFollowUp =>
  ({ itemType, itemID, dayID }): QuestResponse['item'] | undefined => {
    if (itemType === 'handover') {
      const value = linkedPost(db, userID, { type: itemType, ID: itemID })
      return value && { type: 'handover', value }
    }
    const value = linkedEvent(db, userID, { taskID: itemID, dayID })
    return value && { type: 'tmEvent', value }
  }

const withItem = (file: AttachmentRecord, item?: { title: string }): AttachmentRecord[] =>
  item ? [{ ...file, item, title: item.title }] : []

/**
 * Adds the linked entry to an attached link. Returns an empty list if the entry was deleted, or if the user may not
 * read it.
 */
export function linkedFile(db: Database, userID: number, file: AttachmentRecord): AttachmentRecord[] {
  const { taskID, itemType, type, ID } = (file.item ?? {}) as Record<string, unknown>
  if (file.role === 'template') return withItem(file, linkedTemplate(db, userID, ID))
  if (!/\/(origin|followUp)$/.test(file.role) || !file.item) return [file]
  return withItem(
    file,
    taskID ? linkedEvent(db, userID, file.item) : linkedPost(db, userID, { type: itemType ?? type, ID }),
  )
}
