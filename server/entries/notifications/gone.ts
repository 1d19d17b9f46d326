import type { Database } from '../../core/data/database.ts'
import { day } from '../../core/time/time.ts'
import type { Action } from '../telling/actions.ts'
import type { Entry, EntryPlace } from '../entry.ts'
import type { EntryKind } from '../entryKind.ts'
import { findEntry } from '../entryKinds.ts'
import { ask } from '../telling/happenings.ts'

interface GoneRow {
  ID: number
  quorlID: number
  itemType: string
  title: string
  time: number | null
  isAllDay: 0 | 1
}

const kind = 'gone'

/** What is left of an entry for those who were told that it is off, or no longer theirs. There is nothing to open. */
export const goneKind: EntryKind = {
  name: kind,
  find(db, ID) {
    const row = db.get<GoneRow>('SELECT * FROM goneEntries WHERE ID = ?', ID)
    if (!row) return undefined
    const { quorlID, itemType, title, time, isAllDay } = row
    return {
      kind,
      ID,
      dayID: 0,
      quorlID,
      title,
      createrID: 0,
      createTime: 0,
      itemType: 'quorl',
      noticeType: itemType,
      info: { deactivateOnClick: true },
      ...(time && { when: { time, isAllDay: !!isAllDay } }),
      mayRead: userID =>
        !!db.get('SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND userID = ?', kind, ID, userID),
      rights: () => ({ comment: false, edit: false, close: false }),
      takesPart: () => [],
    }
  },
  // By then nobody would go there for nothing.
  ended: (db, since, until) =>
    db
      .all<Pick<EntryPlace, 'ID'>>('SELECT ID FROM goneEntries WHERE time > ? AND time <= ?', since - day, until - day)
      .map(({ ID }) => ({ ID, dayID: 0, actions: ['callOff', 'callOffAll', 'takeOff', 'takeOffAll'] })),
}

/** Those of these people who have heard of it, seen it, or done something with it: of a series with any of its days. */
const whoKnow = (db: Database, { kind, ID }: EntryPlace, people: number[]): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT value AS userID FROM json_each(?3) WHERE value IN (
         SELECT userID FROM notifications WHERE kind = ?1 AND entryID = ?2
         UNION SELECT userID FROM entryReaders WHERE kind = ?1 AND entryID = ?2 AND firstReadTime
         UNION SELECT userID FROM activities WHERE kind = ?1 AND entryID = ?2)`,
      kind,
      ID,
      JSON.stringify(people),
    )
    .map(({ userID }) => userID)

/**
 * Tells people that something is off, or no longer theirs. To be called before the entry goes, since whoever has never
 * heard of it needn't now. What has changed by then isn't for them any more: `known` is what they know.
 */
export function tellOfEnd(
  db: Database,
  place: EntryPlace,
  action: Action,
  userID: number,
  people: number[],
  known?: Pick<Entry, 'title' | 'when'>,
) {
  const others = people.filter(ID => ID !== userID)
  if (others.length) tellWhoKnew(db, place, action, userID, whoKnow(db, place, others), known)
}

/** The same, for people who all know of it, since it stands in their calendars. */
export function tellWhoKnew(
  db: Database,
  place: EntryPlace,
  action: Action,
  userID: number,
  people: number[],
  known?: Pick<Entry, 'title' | 'when'>,
) {
  const told = people.filter(ID => ID !== userID)
  const entry = told.length ? findEntry(db, place) : undefined
  if (!entry) return
  const { quorlID, itemType, noticeType = itemType } = entry
  const { title, when } = known ?? entry
  const row = { quorlID, itemType: noticeType, title, time: when?.time ?? null, isAllDay: when?.isAllDay ? 1 : 0 }
  const ID = db.insert('goneEntries', row)
  ask(db, { entry: { kind, ID, dayID: 0, quorlID }, action, userID }, told)
}
