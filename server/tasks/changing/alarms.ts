import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { notify } from '../../entries/happenings.ts'
import { placeOfDay, readDays, recipientsOf, type DayRow } from '../reading/rows.ts'
import { peopleToTell, subscribersOf } from './tell.ts'

interface AlarmRow {
  eventID: number
  type: string
}

const people: Record<string, (db: Database, day: DayRow) => number[]> = {
  CREATER: (_db, day) => [day.createrID],
  RECIPIENTS: (db, day) =>
    recipientsOf(db, [day.eventID]).flatMap(one => (['done', 'inactive'].includes(one.state) ? [] : [one.userID])),
  SUBSCRIBER: subscribersOf,
  escalation: (db, day) => peopleToTell(db, day, 'escalation'),
}

/** Reminds people of deadlines that come near, and tells them of what nobody has done in time. */
export function ringAlarms(db: Database) {
  const due = db.all<AlarmRow>('SELECT eventID, type FROM taskAlarms WHERE time <= ?', unixNow())
  if (!due.length) return
  db.transaction(() => {
    const days = new Map(readDays(db, [...new Set(due.map(one => one.eventID))]).map(day => [day.eventID, day]))
    for (const { eventID, type } of due) {
      db.run('DELETE FROM taskAlarms WHERE eventID = ? AND type = ?', eventID, type)
      const day = days.get(eventID)
      if (!day || day.state === 'done') continue
      const action = type === 'escalation' ? 'escalation' : 'deadline'
      const entry = { ...placeOfDay(day), quorlID: day.quorlID }
      notify(db, { entry, action, userID: day.createrID }, people[type]?.(db, day) ?? [])
    }
  })
}
