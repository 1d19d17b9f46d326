import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { applyStep } from '../../operations/steps/applyStep.ts'
import { recordDeparture, type Stay } from '../../operations/pms/guests.ts'
import { findWork, worksOfDay, type WorkRow } from '../../operations/works/rows.ts'
import { tickOff } from './completeChecklists.ts'
import type { RoomWords } from './roomTexts.ts'

interface Hotel {
  quorlID: number
  words: RoomWords
  today: Day
}

/** The shift that began this morning, in Unix seconds. */
interface Shift {
  start: number
  now: number
}

/**
 * Does half of today's housekeeping in the demo, as if everybody had begun at eight, or four hours ago if that is
 * earlier.
 */
export function workMorning(db: Database, hotel: Hotel) {
  const { quorlID, today } = hotel
  const { timezone } = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!
  const now = unixNow()
  const timeAt = (seconds: number) => toUnixTime({ day: today, seconds }, timezone)
  const start = Math.max(timeAt(0), Math.min(timeAt(8 * secondsPerHour), now - 4 * secondsPerHour))
  const shift = { start, now }

  checkOutGuests(db, hotel, shift)
  const works = worksOfDay(db, quorlID, 'housekeeping', today)
  const cleanings = works.filter(({ routineType, userID }) => routineType === 'housekeeping' && userID)
  const worksByUser = Map.groupBy(cleanings, work => work.userID!)
  for (const [index, [userID, userWorks]] of [...worksByUser].entries()) cleanRooms(db, userID, userWorks, index, shift)
  // Only rooms that are clean now can be inspected.
  inspectRooms(db, hotel, shift)
}

/** Applies a step such as "done" to the current state of a work. */
const doStep = (
  db: Database,
  work: WorkRow,
  step: Parameters<typeof applyStep>[2],
  userID: number,
  time: number,
  result?: string,
) => applyStep(db, findWork(db, work.ID)!, step, userID, { time, result })

/** Three quarters of the departing guests have left by now. */
function checkOutGuests(db: Database, { quorlID, today }: Hotel, { start, now }: Shift) {
  const departingGuests = db.all<Stay>(
    `SELECT stays.ID, unitID FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ? AND departure = ? AND state = 'here' ORDER BY etd, stays.ID`,
    quorlID,
    today,
  )
  const count = Math.floor(departingGuests.length * 0.75)
  for (const [index, stay] of departingGuests.slice(0, count).entries()) {
    recordDeparture(db, stay, start + Math.floor(((now - start) * index) / count / 3))
  }
}

/** Does half of a user's cleanings, and begins the next one. `userIndex` decides who has a break, for example. */
function cleanRooms(db: Database, userID: number, works: WorkRow[], userIndex: number, { start, now }: Shift) {
  const openWorks = works.filter(({ status }) => status === 'open')
  const doneCount = Math.floor(works.length * 0.5)
  const secondsPerRoom = Math.min(40 * secondsPerMinute, (now - start) / (doneCount + 2))
  const firstStart = now - secondsPerRoom * (doneCount + 1.5)
  db.insert('workTimes', { userID, type: 'work', startTime: Math.floor(firstStart - 5 * secondsPerMinute) })

  // Some users are having a break, one has forgotten to end yesterday's break, and the others have already had theirs,
  // after half of their rooms.
  const isResting = userIndex % 4 === 2
  const countBeforeBreak = Math.floor(doneCount / 2)
  const breakStart = firstStart + secondsPerRoom * countBeforeBreak
  if (userIndex === 1) addBreak(db, userID, start - 22 * secondsPerHour, null)
  else if (isResting) addBreak(db, userID, now - secondsPerRoom / 4, null)
  else if (doneCount > 2) addBreak(db, userID, breakStart, firstStart + secondsPerRoom * (countBeforeBreak + 0.5))

  for (const [index, work] of openWorks.slice(0, doneCount).entries()) {
    // The break takes as long as half a room.
    const roomsBefore = index >= countBeforeBreak ? index + 0.5 : index
    const startTime = Math.floor(firstStart + secondsPerRoom * roomsBefore)
    const endTime = startTime + Math.floor(secondsPerRoom * 0.85)
    doStep(db, work, 'in_progress', userID, startTime)
    tickOff(db, work.ID, userID, endTime)
    doStep(db, work, 'done', userID, endTime)
  }

  const currentWork = openWorks[doneCount]
  if (currentWork) {
    const startTime = now - Math.floor(secondsPerRoom * 0.6)
    const pauseTime = startTime + Math.floor(secondsPerRoom * 0.2)
    doStep(db, currentWork, 'in_progress', userID, startTime)
    tickOff(db, currentWork.ID, userID, isResting ? pauseTime : now - secondsPerMinute, 0.4)
    if (isResting) doStep(db, currentWork, 'paused', userID, pauseTime)
  }
  // Some guests don't want to be disturbed.
  const laterWorks = openWorks.slice(doneCount + 1)
  const occupiedRoom = laterWorks.find(({ conditions }) => conditions === 'stay')
  if (occupiedRoom && userIndex % 3 === 0) {
    doStep(db, occupiedRoom, 'delay', userID, now - Math.floor((now - start) / 4))
  }
}

const addBreak = (db: Database, userID: number, startTime: number, endTime: number | null) =>
  db.insert('workTimes', {
    userID,
    type: 'pause',
    startTime: Math.floor(startTime),
    endTime: endTime && Math.floor(endTime),
  })

/** Inspects 60 % of the cleaned rooms. Some of them have to be cleaned again. */
function inspectRooms(db: Database, { quorlID, words, today }: Hotel, { start, now }: Shift) {
  const works = worksOfDay(db, quorlID, 'housekeeping', today)
  const inspections = works.filter(
    ({ routineType, status, userID }) => routineType === 'inspection' && status === 'open' && userID,
  )
  const inspectedCount = Math.floor(inspections.length * 0.6)
  for (const [index, inspection] of inspections.slice(0, inspectedCount).entries()) {
    const userID = inspection.userID!
    const cleaning = findWork(db, inspection.previousID!)!
    const cleanedTime = cleaning.since ?? 0
    const laterTime = cleanedTime + Math.floor((now - start) / 20)
    const time = Math.max(cleanedTime, Math.min(now - secondsPerMinute, laterTime))
    // The first four rooms are fine.
    const defect = words.sentBack[index - 4]
    if (defect) {
      doStep(db, cleaning, 'rework', userID, time, `<p>${defect}</p>`)
      continue
    }
    doStep(db, inspection, 'in_progress', userID, Math.max(cleanedTime, time - 4 * secondsPerMinute))
    tickOff(db, inspection.ID, userID, time)
    doStep(db, inspection, 'done', userID, time)
  }
}
