/*
 * Turns ids, times and states into words for tables and PDFs. namesFor collects the ids that occur
 * in events and hands them to namesOf, which reads all names at once and returns functions that
 * then work without the database. An id that was not collected beforehand therefore has no name.
 */
import type { Id } from '../../../api/common.ts'
import type { RecipientsJson, TaskEvent } from '../../../api/tasks.ts'
import type { Database } from '../../core/database.ts'
import { localTime } from '../../core/localTime.ts'
import { day as secondsOfDay } from '../../core/time.ts'
import type { Texts } from '../../core/texts.ts'

/** Ids in the words of people, for what leaves the app. */
export function namesFor(db: Database, events: TaskEvent[], texts: Texts, timezone: string) {
  const people = events.flatMap(event => [
    event.createrID,
    ...event.recipients.map(one => one.recipientID),
    ...event.history.map(row => row.createrID),
    ...(event.clResponses ?? []).map(answer => answer.activeUserID),
    ...(event.realRecipients.user ?? []),
  ])
  const groups = events.flatMap(event => event.realRecipients.group ?? [])
  return namesOf(db, { people, groups }, texts, timezone)
}

export function namesOf(db: Database, IDs: { people: Id[]; groups?: Id[] }, texts: Texts, timezone: string) {
  // Ids may be numbers or text, so "5" and 5 are made equal before duplicates go. The table name
  // is put straight into the SQL, which is why its type admits two fixed words only.
  const read = (table: 'users' | 'groups', wanted: Id[]) =>
    new Map(
      db
        .all<{ ID: number; name: string }>(
          `SELECT ID, name FROM ${table} WHERE ID IN (SELECT value FROM json_each(?))`,
          JSON.stringify([...new Set(wanted.map(Number))]),
        )
        .map(({ ID, name }) => [ID, name]),
    )
  const [people, groupNames] = [read('users', IDs.people), read('groups', IDs.groups ?? [])]
  // An unknown id gives an empty text, which callers filter out when they join words.
  const person = (ID: Id) => people.get(Number(ID)) ?? ''

  /** The clock's reading where the reader is, as if it were UTC. */
  const clock = (time: number): Date | null => {
    if (!time) return null
    const { day, seconds } = localTime(time, timezone)
    // Noon in UTC, read in a zone two hours ahead, becomes a Date of 14:00 UTC. Whoever formats it
    // must therefore use UTC, as time does, or the shift is applied twice.
    return new Date((day * secondsOfDay + seconds) * 1000)
  }
  return {
    person,
    // "All" outweighs any single choice. Otherwise groups come before people, and those without a
    // name are dropped.
    chosen: ({ user = [], group = [], all }: RecipientsJson) =>
      all
        ? texts.t('All users', 'tasks')
        : [...group.map(ID => groupNames.get(Number(ID)) ?? ''), ...user.map(person)].filter(Boolean).join(', '),
    clock,
    time: (time: number) =>
      clock(time)?.toLocaleString(texts.locale, { timeZone: 'UTC', dateStyle: 'medium', timeStyle: 'short' }) ?? '',
    state: (state: string) => texts.t(`${state}TaskState`, 'tasks'),
    // The default applies to a missing priority only, not to null.
    priority: (priority = 'normal') => texts.t(`priority_${priority}`, 'tasks'),
  }
}

export type Names = ReturnType<typeof namesOf>
