import type { Database } from '../core/data/database.ts'
import { localTime, momentOf } from '../core/time/localTime.ts'
import { day, hour, unixNow } from '../core/time/time.ts'
import type { Action } from '../entries/telling/actions.ts'
import type { Entry } from '../entries/entry.ts'
import { addStored, poolFor, type Part } from '../entries/files/attachments.ts'
import { activity, ask, notify } from '../entries/telling/happenings.ts'
import { beginning } from '../entries/richText.ts'
import type { DemoFiles } from './files.ts'

interface Person {
  ID: number
  name: string
}

export interface Happening {
  by: string
  action: Action
  /** Markup. */
  text: string
  time: number
  /** Who hears of it. */
  to: number[]
  commentID?: number
}

/** What all who fill the demo need: who is who, when things happened, and how they were told. */
export function createStage(db: Database, files: DemoFiles) {
  const now = unixNow()
  // Those who are named in the demo came first.
  const people = new Map(
    db
      .all<Person & { givenName: string }>('SELECT ID, name, givenName FROM users ORDER BY ID DESC')
      .map(person => [person.givenName, person]),
  )

  function who(firstName: string): Person {
    const person = people.get(firstName)
    if (!person) throw new Error(`Nobody in the demo is called ${firstName}`)
    return person
  }
  const crowd = (firstNames = '') => firstNames.split(' ').filter(Boolean).map(who)

  return {
    db,
    files,
    now,
    who,
    /** People by their first names, in one text. */
    crowd,
    isPerson: (word: string) => people.has(word),

    /** Most people work by day: what lies before today happened between 7 and 21 o'clock, in the same order. */
    when(hoursAgo: number, timezone: string): number {
      const time = Math.round(now - hoursAgo * hour)
      const { day, seconds } = localTime(time, timezone)
      if (day === localTime(now, timezone).day) return time
      return momentOf({ day, seconds: Math.round(7 * hour + (seconds * 14) / 24) }, timezone)
    },

    addFiles(entry: Entry, part: Part, titles: string[], by: string, createTime: number) {
      for (const title of titles) {
        addStored(db, files[title]!, { poolID: poolFor(db, entry, part), title, createrID: who(by).ID, createTime })
      }
    },

    /** What people keep for themselves, each by her first name with her note. */
    memorize({ kind, ID: entryID, dayID }: Entry, notes: Record<string, string> = {}, createTime: number) {
      for (const [name, text] of Object.entries(notes)) {
        const entry = { kind, entryID, dayID }
        db.insert('memorized', {
          userID: who(name).ID,
          listType: 'watchList',
          ...entry,
          tags: '',
          notes: text,
          createTime,
        })
      }
    },

    /** What is older than a day has been read since. */
    tell(entry: Entry, { by, action, text, time, to, commentID }: Happening) {
      const happening = { entry, action, userID: who(by).ID, text: beginning(text), time, commentID }
      if (action !== 'mention') activity(db, happening)
      if (time < now - day) return
      const isAsked = action === 'mention' || (action === 'create' && entry.kind === 'handover')
      const people = to.filter(ID => entry.mayRead(ID))
      if (isAsked) ask(db, happening, people)
      else notify(db, happening, people)
    },
  }
}

export type Stage = ReturnType<typeof createStage>
