import type { Id } from '../../../api/common.ts'
import type { Database } from '../data/database.ts'
import type { Texts } from '../texts.ts'
import { localTime } from '../time/localTime.ts'
import { day as secondsOfDay } from '../time/time.ts'

/** Ids and times in words, for what leaves the app. */
export function namesOf(db: Database, IDs: { people?: Id[]; groups?: Id[] }, texts: Texts, timezone: string) {
  const read = (table: 'users' | 'groups', wanted: Id[] = []) =>
    new Map(
      db
        .all<{ ID: number; name: string }>(
          `SELECT ID, name FROM ${table} WHERE ID IN (SELECT value FROM json_each(?))`,
          JSON.stringify([...new Set(wanted.map(Number))]),
        )
        .map(({ ID, name }) => [ID, name]),
    )
  const [people, groups] = [read('users', IDs.people), read('groups', IDs.groups)]

  /** The clock's reading where the reader is, as if it were UTC. */
  const clock = (time: number): Date | null => {
    if (!time) return null
    const { day, seconds } = localTime(time, timezone)
    return new Date((day * secondsOfDay + seconds) * 1000)
  }
  return {
    person: (ID: Id) => people.get(Number(ID)) ?? '',
    group: (ID: Id) => groups.get(Number(ID)) ?? '',
    clock,
    time: (time: number) =>
      clock(time)?.toLocaleString(texts.locale, { timeZone: 'UTC', dateStyle: 'medium', timeStyle: 'short' }) ?? '',
  }
}

export type Names = ReturnType<typeof namesOf>
