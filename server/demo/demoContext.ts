import type { Database } from '../core/data/database.ts'
import { localTime, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../core/time/time.ts'
import type { ActionType } from '../entries/notifications/actionTypes.ts'
import type { Entry } from '../entries/entry.ts'
import { addStored, poolFor, type Part } from '../entries/files/attachments.ts'
import { recordActivity, requestAction, notify } from '../entries/notifications/notify.ts'
import { beginning } from '../entries/richText.ts'
import type { DemoFiles } from './files.ts'

interface Person {
  ID: number
  name: string
}

export interface DemoActivity {
  by: string
  action: ActionType
  /** HTML. */
  text: string
  time: number
  /** The IDs of the users who are notified. */
  to: number[]
  commentID?: number
}

/**
 * Creates the helpers that all parts of the demo need: they find people by first name, convert times, and record
 * activities.
 */
export function createDemoContext(db: Database, files: DemoFiles) {
  const now = unixNow()
  // Users by their first name. The colleagues who are named in the demo have the lowest IDs, so they replace generated
  // users with the same name.
  const people = new Map(
    db
      .all<Person & { givenName: string }>('SELECT ID, name, givenName FROM users ORDER BY ID DESC')
      .map(person => [person.givenName, person]),
  )

  function personNamed(firstName: string): Person {
    const person = people.get(firstName)
    if (!person) throw new Error(`Nobody in the demo is called ${firstName}`)
    return person
  }

  return {
    db,
    files,
    now,
    personNamed,
    /** Returns users by their first names, separated by spaces: "Rosa Lan". */
    peopleNamed: (firstNames = '') => firstNames.split(' ').filter(Boolean).map(personNamed),
    isPerson: (word: string) => people.has(word),

    /**
     * Returns the Unix time `hoursAgo` hours ago. Times before today are shifted to between 7:00 and 21:00, in the same
     * order, since most people work then.
     */
    timeAgo(hoursAgo: number, timezone: string): number {
      const time = Math.round(now - hoursAgo * secondsPerHour)
      const { day, seconds } = localTime(time, timezone)
      const isToday = day === localTime(now, timezone).day
      if (isToday) return time
      const shiftedSeconds = Math.round(7 * secondsPerHour + (seconds * 14) / 24)
      return toUnixTime({ day, seconds: shiftedSeconds }, timezone)
    },

    addFiles(entry: Entry, part: Part, titles: string[], by: string, createTime: number) {
      for (const title of titles) {
        addStored(db, files[title]!, {
          poolID: poolFor(db, entry, part),
          title,
          createrID: personNamed(by).ID,
          createTime,
        })
      }
    },

    /** Adds an entry to the watch lists of users. `notes` contains a note for the first name of each user. */
    addToWatchLists({ kind, ID: entryID, dayID }: Entry, notes: Record<string, string> = {}, createTime: number) {
      for (const [name, note] of Object.entries(notes)) {
        db.insert('memorized', {
          userID: personNamed(name).ID,
          listType: 'watchList',
          kind,
          entryID,
          dayID,
          tags: '',
          notes: note,
          createTime,
        })
      }
    },

    /**
     * Records an activity and notifies users. Activities that are older than a day notify nobody: users would have read
     * that by now.
     */
    addActivity(entry: Entry, { by, action, text, time, to, commentID }: DemoActivity) {
      const details = { entry, action, userID: personNamed(by).ID, text: beginning(text), time, commentID }
      if (action !== 'mention') recordActivity(db, details)
      if (time < now - secondsPerDay) return
      const needsAction = action === 'mention' || (action === 'create' && entry.kind === 'handover')
      const people = to.filter(ID => entry.mayRead(ID))
      if (needsAction) requestAction(db, details, people)
      else notify(db, details, people)
    },
  }
}

export type DemoContext = ReturnType<typeof createDemoContext>
