import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { findEntry } from '../entryKinds.ts'
import { requestAction } from './notify.ts'

interface DueRow {
  kind: string
  entryID: number
  dayID: number
  notes: string
}

/** Turns due reminders into notifications. Runs on each poll, so that none is missed after the server was down. */
export function createDueReminders(db: Database, userID: number) {
  const isDueSql = 'userID = ? AND remindTime <= ? AND remindTime IS NOT NULL AND hasReminded = 0'
  const now = unixNow()
  if (!db.get(`SELECT 1 FROM memorized WHERE ${isDueSql}`, userID, now)) return
  db.transaction(() => {
    const due = db.all<DueRow>(`SELECT kind, entryID, dayID, notes FROM memorized WHERE ${isDueSql}`, userID, now)
    db.run(`UPDATE memorized SET hasReminded = 1 WHERE ${isDueSql}`, userID, now)
    for (const { kind, entryID, dayID, notes } of due) {
      const entry = findEntry(db, { kind, ID: entryID, dayID })
      if (entry) requestAction(db, { entry, action: 'reminder', userID, text: notes }, [userID])
    }
  })
}
