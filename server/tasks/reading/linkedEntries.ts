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
  if (!occurrence || !mayRead(db, occurrence, userID)) return undefined
  return taskEvents(db, userID, [occurrence])[0]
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
  if (!template) return undefined
  return { ID: template.ID, title: template.title, itemType: template.itemType }
}

/** Returns a function that loads the handover or task that was created from an answer, if the user may read it. */
export const createFollowUpLoader =
  (db: Database, userID: number): ShowFollowUp =>
  ({ itemType, itemID, dayID }): QuestResponse['item'] | undefined => {
    if (itemType === 'handover') {
      const handover = linkedPost(db, userID, { type: itemType, ID: itemID })
      return handover && { type: 'handover', value: handover }
    }
    const event = linkedEvent(db, userID, { taskID: itemID, dayID })
    return event && { type: 'tmEvent', value: event }
  }

/**
 * Adds the linked entry to an attached link. Returns an empty list if the entry was deleted, or if the user may not
 * read it.
 */
export function linkedFile(db: Database, userID: number, file: AttachmentRecord): AttachmentRecord[] {
  const isLink = file.role === 'template' || (/\/(origin|followUp)$/.test(file.role) && file.item)
  if (!isLink) return [file]
  const item = linkedItem(db, userID, file)
  return item ? [{ ...file, item, title: item.title }] : []
}

/** Returns the entry to which an attached link leads. Undefined if the user may not read it. */
function linkedItem(db: Database, userID: number, { role, item }: AttachmentRecord): { title: string } | undefined {
  if (role !== 'template') return linkedEntry(db, userID, item)
  const { ID } = (item ?? {}) as { ID?: unknown }
  return linkedTemplate(db, userID, ID)
}

/** Returns a linked task or post in its current state, if the user may read it. */
export function linkedEntry(db: Database, userID: number, item: unknown) {
  const { taskID, itemType, type, ID } = (item ?? {}) as Record<string, unknown>
  return taskID ? linkedEvent(db, userID, item) : linkedPost(db, userID, { type: itemType ?? type, ID })
}
