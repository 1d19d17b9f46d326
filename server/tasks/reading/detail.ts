import type { AttachmentRecord } from '../../../api/attachments.ts'
import type { QuestResponse } from '../../../api/checklists.ts'
import type { TaskEvent, TaskUpdate } from '../../../api/tasks.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { responsesOf, sentResponses, type ShowFollowUp } from '../../checklists/responses.ts'
import type { Database } from '../../core/database.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
import { commentPool } from '../../entries/commentPool.ts'
import { itemOf } from '../../entries/entry.ts'
import { findByItem } from '../../entries/entryKinds.ts'
import { actionBoxes } from './boxes.ts'
import { mayRead } from '../rights.ts'
import { taskEvents } from './record.ts'
import { findDay, optionsOf, placeOfDay, type DayRow } from './rows.ts'

/** An entry that another one leads to: as it is today, and only for those who may read it. */
function linkedEvent(db: Database, userID: number, item: unknown): TaskEvent | undefined {
  const { taskID, dayID } = (item ?? {}) as { taskID?: unknown; dayID?: unknown }
  const day = taskID ? findDay(db, Number(taskID), Number(dayID ?? 0)) : undefined
  return day && mayRead(db, day, userID) ? taskEvents(db, userID, [day])[0] : undefined
}

export const followUpsFor =
  (db: Database, userID: number): ShowFollowUp =>
  ({ itemType, itemID, dayID }): QuestResponse['item'] | undefined => {
    if (itemType === 'handover') return undefined
    const value = linkedEvent(db, userID, { taskID: itemID, dayID })
    return value && { type: 'tmEvent', value }
  }

/** Links carry what they lead to. One whose entry is gone, or not for this reader, is left out. */
function shownFile(db: Database, userID: number, day: DayRow, file: AttachmentRecord): AttachmentRecord[] {
  if (file.role === 'checklist') {
    const checklist = day.checklistID ? readChecklist(db, day.checklistID) : undefined
    return checklist ? [{ ...file, item: checklist }] : []
  }
  if (!/\/(origin|followUp)$/.test(file.role) || !file.item) return [file]
  if ((file.item as { taskID?: unknown }).taskID) {
    const item = linkedEvent(db, userID, file.item)
    return item ? [{ ...file, item, title: item.title }] : []
  }
  const { itemType, type, ID } = file.item as Record<string, unknown>
  const entry = findByItem(db, { type: itemType ?? type, ID, taskID: 0, dayID: 0 })
  if (!entry?.mayRead(userID)) return []
  return [
    {
      ...file,
      title: entry.title,
      item: { ...itemOf(entry), ID, title: entry.title, createrID: entry.createrID, createTime: entry.createTime },
    },
  ]
}

const repeatsOf = (db: Database, { taskID, eventID }: DayRow) =>
  db.all<NonNullable<TaskEvent['repeats']>[number]>(
    `SELECT taskID, dayID, eventID, deadline, state AS stateString
     FROM taskDays WHERE taskID = ? AND eventID != ? ORDER BY deadline`,
    taskID,
    eventID,
  )

/** All that the detail screen and the form show of an entry. */
export function taskDetail(db: Database, userID: number, day: DayRow): TaskEvent {
  const [event] = taskEvents(db, userID, [day])
  const options = optionsOf(day)
  const place = placeOfDay(day)
  const boxes = actionBoxes(db, userID, day)
  return {
    ...event!,
    attachements: (poolsOf(db, place).get('') ?? noFiles).attachements.flatMap(file =>
      shownFile(db, userID, day, file),
    ),
    commentPool: commentPool(db, place, userID),
    ...(day.repeatType !== 'noRepeat' && { repeats: repeatsOf(db, day) }),
    ...(day.checklistID && {
      clResponses: sentResponses(db, place, responsesOf(db, place), followUpsFor(db, userID)),
    }),
    notificationConfig: options.notificationConfig,
    reminder: options.reminder,
    escalationType: options.escalationType,
    ...escalationOf(db, day),
    ...(options.additionalFields && { additionalFields: options.additionalFields }),
    ...(boxes.length && { boxes }),
    ...(day.isTemplate && { isTemplate: true, isDraft: !!day.isDraft }),
  }
}

function escalationOf(db: Database, { eventID }: DayRow): Pick<TaskEvent, 'escalationTime'> {
  const alarm = db.get<{ time: number }>(
    "SELECT time FROM taskAlarms WHERE eventID = ? AND type = 'escalation'",
    eventID,
  )
  return alarm ? { escalationTime: alarm.time } : {}
}

export const updatesOf = (db: Database, taskID: number): TaskUpdate[] =>
  db.all<TaskUpdate>('SELECT userID, createTime FROM taskEdits WHERE taskID = ? ORDER BY createTime', taskID)
