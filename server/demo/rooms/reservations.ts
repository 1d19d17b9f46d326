import type { Day } from '../../../api/days.ts'
import type { Database } from '../../core/data/database.ts'
import { defaultLanguage } from '../../../api/catalogIDs.ts'
import { localTime, momentOf } from '../../core/time/localTime.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { guestCame, guestLeft, type Stay } from '../../operations/pms/guests.ts'
import { outside } from '../../operations/pms/outside.ts'
import { plansChanged } from '../../operations/planning/planDay.ts'
import { createRandom } from '../random.ts'
import { staysIn } from './timetable.ts'
import { english, german } from './words.ts'

const daysAhead = 15

const houseOf = (db: Database, quorlID: number) =>
  db.get<{ language: string; timezone: string }>('SELECT language, timezone FROM quorls WHERE ID = ?', quorlID)!

/** Books the guests of the next days, and moves in those who are here already when it begins. */
export function bookStays(db: Database, quorlID: number, today: Day) {
  const { language, timezone } = houseOf(db, quorlID)
  const words = language === defaultLanguage ? english : german
  const rooms = db.all<{ ID: number; name: string; last: Day | null }>(
    `SELECT ID, name, (SELECT max(departure) FROM stays WHERE unitID = workUnits.ID) AS last FROM workUnits
     WHERE quorlID = ? AND type = 'location' AND roomType = 'room' AND housekeepingStatus != 'out_of_order'`,
    quorlID,
  )
  for (const { ID: unitID, name, last } of rooms) {
    const known = last === null ? (words.story.guests[name] ?? []) : []
    const told = known.map(stay => ({ ...stay, arrival: today + stay.arrival, departure: today + stay.departure }))
    const free = told.at(-1)?.departure ?? last ?? -Infinity
    const others = staysIn(Number(name), today, today + daysAhead).filter(({ arrival }) => arrival >= free)
    for (const stay of [...told, ...others]) {
      const random = createRandom(unitID * 7 + stay.arrival)
      const wishes = stay.babies
        ? words.labels[0]!
        : random.once(9)
          ? random.pick(words.labels.filter(one => one.isPms))
          : undefined
      const ID = db.insert('stays', {
        unitID,
        ...stay,
        traces: random.once(11) ? random.pick(words.traces) : '',
        guestNotes: random.once(9) ? random.pick(words.guestNotes) : '',
        fields: JSON.stringify(wishes ? { [words.pms.request]: wishes.name } : {}),
      })
      if (last === null && stay.arrival < today) {
        const time = momentOf({ day: stay.arrival, seconds: stay.eta * minute }, timezone)
        guestCame(db, { ID, unitID }, time)
      }
    }
    if (last !== null) continue
    db.run(
      `UPDATE workUnits SET lastUse = ?2 - 2, housekeepingStatus = iif(frontOfficeStatus = 'occupied', 'dirty', 'inspected'),
         frontOfficeStatus = iif(frontOfficeStatus = 'occupied', 'occupied', 'vacant') WHERE ID = ?1`,
      unitID,
      today,
    )
  }
  plansChanged(db, quorlID)
}

interface OpenStay extends Stay {
  state: string
  arrival: Day
  departure: Day
  eta: number
  etd: number
  isReady: 0 | 1
}

/** Nobody stands behind the demo hotels: their guests come and go as they said, as soon as a room is ready for them. */
function letTimePass(db: Database, quorlID: number, timezone: string) {
  const now = unixNow()
  const { day, seconds } = localTime(now, timezone)
  const clock = seconds / minute
  const planned = db.get<{ day: Day | null }>(
    'SELECT max(arrival) AS day FROM stays JOIN workUnits ON workUnits.ID = unitID WHERE quorlID = ?',
    quorlID,
  )!
  if ((planned.day ?? 0) < day + daysAhead - 4) bookStays(db, quorlID, day)
  const open = db.all<OpenStay>(
    `SELECT stays.*, frontOfficeStatus = 'vacant' AND housekeepingStatus IN ('clean', 'inspected') AS isReady
     FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND (state = 'here' AND departure <= ?2 OR state = 'expected' AND arrival <= ?2)
     ORDER BY state = 'expected'`,
    quorlID,
    day,
  )
  for (const stay of open) {
    if (stay.state === 'here') {
      const time = momentOf({ day: stay.departure, seconds: stay.etd * minute }, timezone)
      if (time <= now) guestLeft(db, stay, time)
    } else if (stay.isReady && (stay.arrival < day || stay.eta <= clock)) guestCame(db, stay)
  }
}

export function connectReservations() {
  outside.systems = [
    {
      bringNews(db) {
        const houses = db.all<{ quorlID: number; timezone: string }>(
          'SELECT DISTINCT quorlID, timezone FROM apiCustomers JOIN quorls ON quorls.ID = quorlID',
        )
        for (const { quorlID, timezone } of houses) db.transaction(() => letTimePass(db, quorlID, timezone))
      },
    },
  ]
}
