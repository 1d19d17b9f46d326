import type { NotificationFlag } from '../../../api/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import type { Action } from '../../entries/actions.ts'
import { activity, notify } from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { answerersOf } from '../people.ts'
import { optionsOf, placeOfDay, recipientsOf, type DayRow } from '../reading/rows.ts'

type Occasion = NotificationFlag extends `${infer Word}${'Creater' | 'Recipient' | 'Subscriber'}` ? Word : never

/** Everybody but the creator hears of a new entry, and all hear of everything else, unless it was said otherwise. */
const isWanted = (day: Pick<DayRow, 'options'>, flag: NotificationFlag) =>
  optionsOf(day).notificationConfig[flag] ?? flag !== 'createCreater'

export const subscribersOf = (db: Database, { taskID, dayID }: Pick<DayRow, 'taskID' | 'dayID'>) =>
  db
    .all<{ userID: number }>(
      "SELECT userID FROM entryReaders WHERE kind = 'task' AND entryID = ? AND dayID = ? AND isObserver = 1",
      taskID,
      dayID,
    )
    .map(({ userID }) => userID)

/** Who hears of it when this happens to an entry. */
export function peopleToTell(db: Database, day: DayRow, occasion: Occasion): number[] {
  const recipients = recipientsOf(db, [day.eventID]).flatMap(one => (one.state === 'inactive' ? [] : [one.userID]))
  return [
    ...(isWanted(day, `${occasion}Creater`) ? answerersOf(db, day) : []),
    ...(isWanted(day, `${occasion}Recipient`) ? recipients : []),
    ...(isWanted(day, `${occasion}Subscriber`) ? subscribersOf(db, day) : []),
  ]
}

interface News {
  action: Action
  /** Who did it. */
  userID: number
  /** Markup. */
  text?: string
  /** Whether this person may read the text, when it isn't for everybody. */
  isFor?: (userID: number) => boolean
}

/** Tells people, and writes what happened into the stream of the quorl. */
export function tell(db: Database, day: DayRow, { action, userID, text = '', isFor }: News, people: number[]) {
  const silent = { entry: { ...placeOfDay(day), quorlID: day.quorlID }, action, userID }
  const happening = { ...silent, text: beginning(text) }
  const readers = isFor ? people.filter(isFor) : people
  notify(db, happening, readers)
  notify(
    db,
    silent,
    people.filter(person => !readers.includes(person)),
  )
  activity(db, isFor ? silent : happening)
}

/** Tells of a new or changed entry: recipients who are new to it learn that they have something to do. */
export function tellOfSave(db: Database, day: DayRow, userID: number, former: number[] | null) {
  const action = former ? 'edit' : 'add'
  const entry = { ...placeOfDay(day), quorlID: day.quorlID }
  const text = beginning(day.text)
  activity(db, { entry, action, userID, text })
  const people = peopleToTell(db, day, 'create')
  const recipients = recipientsOf(db, [day.eventID]).map(one => one.userID)
  const isNew = (person: number) => recipients.includes(person) && !former?.includes(person)
  notify(db, { entry, action: 'assign', userID, text }, people.filter(isNew))
  notify(
    db,
    { entry, action, userID, text },
    people.filter(person => !isNew(person)),
  )
}
