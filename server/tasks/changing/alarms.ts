import type { Database } from '../../core/data/database.ts'
import { noClockBeyond, unixNow } from '../../core/time/time.ts'
import { ofDeadlines, type Action } from '../../entries/telling/actions.ts'
import { notificationsChanged, notify } from '../../entries/telling/happenings.ts'
import { answerersOf } from '../people.ts'
import { placeOfDay, readDays, type DayRow } from '../rows.ts'
import { involvedIn, peopleToDo, peopleToTell, subscribersOf } from './tell.ts'

interface AlarmRow {
  eventID: number
  type: string
}

const people: Record<string, (db: Database, day: DayRow) => number[]> = {
  CREATER: answerersOf,
  RECIPIENTS: peopleToDo,
  SUBSCRIBER: subscribersOf,
  escalation: (db, day) => peopleToTell(db, involvedIn(db, day), 'escalation'),
}

/** Reminds people of deadlines that come near, and tells them of what nobody has done in time. */
export function ringAlarms(db: Database) {
  const now = unixNow()
  turnToDue(db, now)
  db.run('UPDATE taskAlarms SET rang = NULL WHERE rang > ?', noClockBeyond())
  const due = db.all<AlarmRow>('SELECT eventID, type FROM taskAlarms WHERE rang IS NULL AND time <= ?', now)
  if (!due.length) return
  db.transaction(() => {
    const days = new Map(readDays(db, [...new Set(due.map(one => one.eventID))]).map(day => [day.eventID, day]))
    for (const { eventID, type } of due) {
      db.run('UPDATE taskAlarms SET rang = ? WHERE eventID = ? AND type = ?', unixNow(), eventID, type)
    }
    const actionOf = ({ eventID, type }: AlarmRow): Action =>
      type === 'escalation' ? 'escalation' : (days.get(eventID)?.deadline ?? 0) > now ? 'deadline' : 'due'
    // Who is asked in two roles hears it once.
    for (const alike of Map.groupBy(due, alarm => `${alarm.eventID} ${actionOf(alarm)}`).values()) {
      const action = actionOf(alike[0]!)
      const day = days.get(alike[0]!.eventID)
      if (!day || day.state === 'done') continue
      const entry = { ...placeOfDay(day), quorlID: day.quorlID }
      const told = alike.flatMap(({ type }) => people[type]?.(db, day) ?? [])
      if (action !== 'deadline') takePlace(db, day, told)
      notify(db, { entry, action, userID: day.createrID }, told)
    }
  })
}

/** What was due soon is due now. */
function turnToDue(db: Database, now: number) {
  const told = db.all<{ userID: number; entryID: number; dayID: number }>(
    `UPDATE notifications SET action = 'due'
     WHERE action = 'deadline' AND isOpen = 1 AND EXISTS (
       SELECT 1 FROM taskDays WHERE taskID = entryID AND taskDays.dayID = notifications.dayID AND deadline <= ?)
     RETURNING userID, entryID, dayID`,
    now,
  )
  for (const alike of Map.groupBy(told, ({ entryID, dayID }) => `${entryID} ${dayID}`).values()) {
    const { entryID, dayID } = alike[0]!
    takePlace(
      db,
      { taskID: entryID, dayID },
      alike.map(({ userID }) => userID),
    )
  }
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

/** Of a series the day that is due now takes the place of those before it. */
const takePlace = (db: Database, { taskID, dayID }: Pick<DayRow, 'taskID' | 'dayID'>, forWhom: number[]) =>
  takeBack(
    db,
    `entryID = ?1 AND dayID IN (
       SELECT earlier.dayID FROM taskDays AS earlier JOIN taskDays AS day USING (taskID)
       WHERE taskID = ?1 AND day.dayID = ?2 AND earlier.deadline < day.deadline)`,
    [taskID, dayID],
    forWhom,
  )

/** Whoever has done her part, or given it back, needn't hear of its deadline any more; once it is done, nobody does. */
export const deadlineIsOver = (db: Database, { taskID, dayID }: DayRow, forWhom?: number[]) =>
  takeBack(db, 'entryID = ? AND dayID = ?', [taskID, dayID], forWhom)

function takeBack(db: Database, condition: string, values: number[], forWhom?: number[]) {
  const told = db.all<{ userID: number }>(
    `DELETE FROM notifications
     WHERE kind = 'task' AND ${condition} AND action IN (SELECT value FROM json_each(?))
       AND (?4 IS NULL OR userID IN (SELECT value FROM json_each(?4)))
     RETURNING userID`,
    ...values,
    JSON.stringify(ofDeadlines),
    forWhom ? JSON.stringify(forWhom) : null,
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}
