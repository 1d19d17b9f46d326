import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { findEntry } from '../entryKinds.ts'
import { ask } from '../telling/happenings.ts'

interface DueRow {
  kind: string
  entryID: number
  dayID: number
  notes: string
}

/** Turns reminders that are due into notifications. Asked at each poll, so a server that slept misses none. */
export function remindOfDue(db: Database, userID: number) {
  const isDue = 'userID = ? AND remindTime <= ? AND remindTime IS NOT NULL AND hasReminded = 0'
  const now = unixNow()
  if (!db.get(`SELECT 1 FROM memorized WHERE ${isDue}`, userID, now)) return
  db.transaction(() => {
    const due = db.all<DueRow>(`SELECT kind, entryID, dayID, notes FROM memorized WHERE ${isDue}`, userID, now)
    db.run(`UPDATE memorized SET hasReminded = 1 WHERE ${isDue}`, userID, now)
    for (const { kind, entryID, dayID, notes } of due) {
      const entry = findEntry(db, { kind, ID: entryID, dayID })
      if (entry) ask(db, { entry, action: 'reminder', userID, text: notes }, [userID])
    }
  })
}
