import type { Database } from '../../core/data/database.ts'
import type { Action } from '../../entries/actions.ts'
import { activity, notificationsChanged, notify } from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { observersOf, participantsOf } from './people.ts'
import { answersOf, optionsOf, placeOfDay, type AppointmentDay } from './rows.ts'

const entryOf = (day: AppointmentDay) => ({ ...placeOfDay(day), quorlID: day.quorlID })

/** Who hears when somebody creates, changes or comments on an appointment. */
export function peopleToTell(db: Database, day: AppointmentDay, occasion: 'create' | 'comment'): number[] {
  const { notificationConfig } = optionsOf(day)
  const isWanted = (role: string) =>
    notificationConfig[occasion + role] ?? (role !== 'Creater' || occasion !== 'create')
  return [
    ...(isWanted('Creater') ? [day.createrID] : []),
    ...(isWanted('Recipient') ? participantsOf(db, day) : []),
    ...(isWanted('Subscriber') ? observersOf(db, day) : []),
  ]
}

/** Tells of a new or changed appointment: those who are new to it learn that they are invited. */
export function tellOfSave(db: Database, day: AppointmentDay, userID: number, former: number[] | null) {
  const action = former ? 'edit' : 'add'
  const news = { entry: entryOf(day), userID, text: beginning(day.text) }
  activity(db, { ...news, action })
  const people = peopleToTell(db, day, 'create')
  const invited = new Set(participantsOf(db, day).filter(person => !former?.includes(person)))
  notify(
    db,
    { ...news, action: 'invite' },
    people.filter(person => invited.has(person)),
  )
  notify(
    db,
    { ...news, action },
    people.filter(person => !invited.has(person)),
  )
}

/** Whoever asked hears who comes; everybody else finds it with the appointment. */
export const tellOfAnswer = (db: Database, day: AppointmentDay, userID: number, action: Action) =>
  notify(db, { entry: entryOf(day), action, userID }, [day.createrID])

export const remind = (db: Database, day: AppointmentDay, userID: number, people: number[]) =>
  notify(db, { entry: entryOf(day), action: 'remind', userID }, people)

/** It begins soon. Whoever has said that she doesn't come needs no reminder. */
export function tellOfStart(db: Database, day: AppointmentDay, roles: string[]) {
  const answers = answersOf(db, day)
  const people = [
    ...(roles.includes('CREATER') ? [day.createrID] : []),
    ...(roles.includes('RECIPIENTS')
      ? participantsOf(db, day).filter(userID => answers.get(userID)?.state !== 'denied')
      : []),
    ...(roles.includes('SUBSCRIBER') ? observersOf(db, day) : []),
  ]
  notify(db, { entry: entryOf(day), action: 'start', userID: day.createrID }, people)
}

/** What has ended doesn't begin soon any more. */
export function startIsOver(db: Database, now: number) {
  const told = db.all<{ userID: number }>(
    `UPDATE notifications SET isOpen = 0
     WHERE action = 'start' AND isOpen = 1 AND EXISTS (
       SELECT 1 FROM appointmentDays
       WHERE taskID = entryID AND appointmentDays.dayID = notifications.dayID AND endTime <= ?)
     RETURNING userID`,
    now,
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}
