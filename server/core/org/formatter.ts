import type { Id } from '../../../api/common.ts'
import type { Database } from '../data/database.ts'
import type { Texts } from '../texts.ts'
import { localTime } from '../time/localTime.ts'
import { secondsPerDay } from '../time/time.ts'
import { timezoneOfQuorl } from './people.ts'

/** Returns functions that format IDs and times as text, for documents and mails. `timezone` is that of the reader. */
export function createFormatter(db: Database, IDs: { people?: Id[]; groups?: Id[] }, texts: Texts, timezone: string) {
  const people = readNames(db, 'users', IDs.people)
  const groups = readNames(db, 'groups', IDs.groups)

  /** Converts Unix seconds to a `Date` whose UTC fields contain the local time in `timezone`. */
  function toLocalDate(time: number): Date | null {
    if (!time) return null
    const { day, seconds } = localTime(time, timezone)
    return new Date((day * secondsPerDay + seconds) * 1000)
  }
  /** Abbreviation of the reader's time zone, if the hotel's clocks show another time; else empty. */
  function zone(time: number, quorlID: Id): string {
    const hotelTimezone = timezoneOfQuorl(db, Number(quorlID))
    if (localTime(time, timezone).seconds === localTime(time, hotelTimezone).seconds) return ''
    const format = new Intl.DateTimeFormat(texts.locale, { timeZone: timezone, timeZoneName: 'short' })
    return format.formatToParts(time * 1000).find(({ type }) => type === 'timeZoneName')!.value
  }
  return {
    person: (ID: Id) => people.get(Number(ID)) ?? '',
    group: (ID: Id) => groups.get(Number(ID)) ?? '',
    toLocalDate,
    zone,
    /**
     * Formats a time. With a `quorlID`, adds the time zone if it differs from the hotel's. Use this for times at which
     * people have to be somewhere.
     */
    time(time: number, quorlID?: Id): string {
      const date = toLocalDate(time)
      if (!date) return ''
      const text = date.toLocaleString(texts.locale, { timeZone: 'UTC', dateStyle: 'medium', timeStyle: 'short' })
      return quorlID ? `${text} ${zone(time, quorlID)}`.trim() : text
    },
  }
}

function readNames(db: Database, table: 'users' | 'groups', IDs: Id[] = []): Map<number, string> {
  const rows = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM ${table} WHERE ID IN (SELECT value FROM json_each(?))`,
    JSON.stringify([...new Set(IDs.map(Number))]),
  )
  return new Map(rows.map(({ ID, name }) => [ID, name]))
}

export type Formatter = ReturnType<typeof createFormatter>
