import type { ChecklistDays } from '../../../api/tasks/checklistStatistic.ts'
import { inPieces } from '../../core/aside/aside.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { idOrNothing, record, text } from '../../core/requests/schemas.ts'
import { periodOf } from '../../core/time/period.ts'
import { unixNow } from '../../core/time/time.ts'
import { isOpen } from '../../entries/reports/report.ts'
import { openTask } from '../openTask.ts'
import { findAnyDay, optionsOf, readDays, type DayRow } from '../rows.ts'
import { isReadable, rightsOn } from '../rights.ts'

const subject = { taskID: idOrNothing, dayID: idOrNothing, taskGroupID: idOrNothing, quorlID: idOrNothing }
const span = { duration: text(60), minDate: text(20), maxDate: text(20) }
export const askedDays = { subject: record({}, subject), ...span }
/** The same where all of it stands side by side. */
export const askedDaysInOne = { ...subject, ...span }

export interface AskedDays {
  subject: ChecklistDays
  minDate?: string
  maxDate?: string
}

/** The day itself, its whole series, or all that was made from the same template. */
export type Reach = 'day' | 'series' | 'template'

const chosen: Record<Reach, string> = {
  day: 'taskDays.eventID = $event',
  series: 'taskDays.taskID = $task',
  template: `(taskDays.taskID = $task
    OR taskDays.versionID IN (SELECT ID FROM taskVersions WHERE options ->> 'templateID' = $template))`,
}

const time = 'iif(deadline, deadline, taskDays.createTime)'
/** What is still to come says nothing yet, unless somebody has begun. */
export const isDue = `(${time} <= $now
  OR EXISTS (SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = taskDays.taskID AND dayID = taskDays.dayID))`

const most = 20_000
const atOnce = 20

/** The day that is named, or any of the series. */
const openSubject = (asker: Asker, { taskID, taskGroupID, dayID }: ChecklistDays) =>
  openTask(asker, { taskID: taskID || taskGroupID || 0, dayID }, findAnyDay)

export const mayReadSubject = (asker: Asker, subject: ChecklistDays) => isOpen(() => openSubject(asker, subject))

/** A file that somebody has had made holds all that she reads there, also what was said to her in private. */
export const mayReadResults = (asker: Asker, subject: ChecklistDays) =>
  mayReadSubject(asker, subject) &&
  rightsOn(asker.server.db, openSubject(asker, subject), sessionOf(asker).userID).readResults

/** Where the template from which this was made is in use, of what the asker may see. */
export function quorlsOfTemplate(asker: Asker, subject: ChecklistDays): number[] {
  const { db } = asker.server
  const day = openSubject(asker, subject)
  const found = db.all<{ quorlID: number }>(
    `SELECT DISTINCT quorlID FROM taskVersions JOIN taskDays ON versionID = taskVersions.ID
     WHERE options ->> 'templateID' = ? AND list != 'template'`,
    optionsOf(day).templateID ?? null,
  )
  const { open } = visibleQuorls(db, sessionOf(asker))
  return open.filter(ID => ID === day.quorlID || found.some(({ quorlID }) => quorlID === ID))
}

/** The days on which there was a checklist to answer, as far as the asker may read them, in the order of time. */
export function findChecklistDays(asker: Asker, asked: AskedDays, reach: Reach) {
  const { db } = asker.server
  const session = sessionOf(asker)
  const day = openSubject(asker, asked.subject)
  const timezone = timezoneOfQuorl(db, day.quorlID)
  const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, {
    periodStart: asked.minDate,
    periodEnd: asked.maxDate,
  })
  const rows = db.find<{ eventID: number }>(
    `SELECT eventID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE ${chosen[reach]} AND checklistID IS NOT NULL AND list != 'template'
       ${reach === 'day' ? '' : `AND ${time} >= $start AND ${time} < $end AND ${isDue}`}
     ORDER BY ${time}, eventID LIMIT ${most + 1}`,
    {
      event: day.eventID,
      task: day.taskID,
      template: optionsOf(day).templateID ?? null,
      start,
      end,
      now: unixNow(),
    },
  )
  if (rows.length > most) throw new Refusal(400, 'This is too much at once. Please choose a shorter period.')

  const quorls = JSON.stringify(visibleQuorls(db, session).open)
  const readable = (eventIDs: number[]): DayRow[] => {
    const found = db.all<{ eventID: number }>(
      `SELECT eventID FROM taskDays WHERE eventID IN (SELECT value FROM json_each(?2))
         AND quorlID IN (SELECT value FROM json_each(?3)) AND ${isReadable}`,
      session.userID,
      JSON.stringify(eventIDs),
      quorls,
    )
    const allowed = new Set(found.map(({ eventID }) => eventID))
    return readDays(
      db,
      eventIDs.filter(eventID => allowed.has(eventID)),
    )
  }
  async function* pieces() {
    for await (const IDs of inPieces(rows, atOnce)) yield readable(IDs.map(({ eventID }) => eventID))
  }
  return { day, timezone, pieces }
}
