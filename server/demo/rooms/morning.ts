import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { applyStep } from '../../operations/steps/applyStep.ts'
import { recordDeparture, type Stay } from '../../operations/pms/guests.ts'
import { findWork, worksOfDay, type WorkRow } from '../../operations/works/rows.ts'
import { tickOff } from './completeChecklists.ts'
import type { RoomWords } from './roomTexts.ts'

interface House {
  quorlID: number
  words: RoomWords
  today: Day
}

/**
 * Does half of today's housekeeping in the demo, as if everybody had begun at eight, or four hours ago if that is
 * earlier.
 */
export function workMorning(db: Database, { quorlID, words, today }: House) {
  const { timezone } = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!
  const now = unixNow()
  const at = (seconds: number) => toUnixTime({ day: today, seconds }, timezone)
  const start = Math.max(at(0), Math.min(at(8 * secondsPerHour), now - 4 * secondsPerHour))
  const elapsed = now - start

  const leaving = db.all<Stay>(
    `SELECT stays.ID, unitID FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ? AND departure = ? AND state = 'here' ORDER BY etd, stays.ID`,
    quorlID,
    today,
  )
  // Three quarters of the departing guests have left by now.
  leaving.slice(0, Math.floor(leaving.length * 0.75)).forEach((stay, index, all) => {
    recordDeparture(db, stay, start + Math.floor((elapsed * index) / all.length / 3))
  })

  const works = () => worksOfDay(db, quorlID, 'housekeeping', today)
  const cleanings = works().filter(({ routineType, userID }) => routineType === 'housekeeping' && userID)
  const step = (work: WorkRow, what: Parameters<typeof applyStep>[2], userID: number, time: number, result?: string) =>
    applyStep(db, findWork(db, work.ID)!, what, userID, { time, result })

  let person = 0
  for (const [userID, userWorks] of Map.groupBy(cleanings, work => work.userID!)) {
    const ready = userWorks.filter(({ status }) => status === 'open')
    const count = Math.floor(userWorks.length * 0.5)
    const done = ready.slice(0, count)
    const each = Math.min(40 * secondsPerMinute, elapsed / (count + 2))
    const first = now - each * (count + 1.5)
    // Some users are having a break, one has forgotten to end yesterday's break, and the others have already had
    // theirs.
    const isResting = person % 4 === 2
    const half = Math.floor(count / 2)
    db.insert('workTimes', { userID, type: 'work', startTime: Math.floor(first - 5 * secondsPerMinute) })
    const addBreak = (startTime: number, endTime: number | null = null) =>
      db.insert('workTimes', {
        userID,
        type: 'pause',
        startTime: Math.floor(startTime),
        endTime: endTime && Math.floor(endTime),
      })
    if (person === 1) addBreak(start - 22 * secondsPerHour)
    else if (isResting) addBreak(now - each / 4)
    else if (count > 2) addBreak(first + each * half, first + each * (half + 0.5))
    done.forEach((work, index) => {
      const begin = Math.floor(first + each * (index + (index >= half ? 0.5 : 0)))
      const end = begin + Math.floor(each * 0.85)
      step(work, 'in_progress', userID, begin)
      tickOff(db, work.ID, userID, end)
      step(work, 'done', userID, end)
    })
    const next = ready[count]
    if (next) {
      const begin = now - Math.floor(each * 0.6)
      step(next, 'in_progress', userID, begin)
      const paused = begin + Math.floor(each * 0.2)
      tickOff(db, next.ID, userID, isResting ? paused : now - secondsPerMinute, 0.4)
      if (isResting) step(next, 'paused', userID, paused)
    }
    // Some guests don't want to be disturbed.
    const undisturbed = ready.slice(count + 1).find(({ conditions }) => conditions === 'stay')
    if (undisturbed && person % 3 === 0) step(undisturbed, 'delay', userID, now - Math.floor(elapsed / 4))
    person++
  }

  const inspections = works().filter(
    ({ routineType, status, userID }) => routineType === 'inspection' && status === 'open' && userID,
  )
  const inspected = inspections.slice(0, Math.floor(inspections.length * 0.6))
  inspected.forEach((work, index) => {
    const cleaned = findWork(db, work.previousID!)!
    const ready = cleaned.since ?? 0
    const time = Math.max(ready, Math.min(now - secondsPerMinute, ready + Math.floor(elapsed / 20)))
    const defect = words.sentBack[index - 4]
    if (defect) return step(cleaned, 'rework', work.userID!, time, `<p>${defect}</p>`)
    step(work, 'in_progress', work.userID!, Math.max(ready, time - 4 * secondsPerMinute))
    tickOff(db, work.ID, work.userID!, time)
    step(work, 'done', work.userID!, time)
  })
}
