import type { Database } from '../core/data/database.ts'
import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import { localTime, toUnixTime, weekdayOf } from '../core/time/localTime.ts'
import { secondsPerDay, secondsPerHour, secondsPerMinute, unixNow } from '../core/time/time.ts'
import { listOfType } from '../tasks/taskLists.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { groupID, nodeID, type DemoQuorl } from './fillTasks.ts'
import { insertEntries, type PlainEntry } from './manyEntries.ts'
import { createRandom, type Random } from './random.ts'
import { badWeeks, otherPlaces, routines } from './entries/yearOfWork.ts'

/** Returns a random index. Each digit of `weights` is the weight of its index. */
function weightedIndex(random: Random, weights: string): number {
  const indexes: number[] = []
  for (const [index, weight] of [...weights].entries()) {
    for (let count = 0; count < Number(weight); count++) indexes.push(index)
  }
  return random.pick(indexes)
}

/** Returns a time between 7 am and 7 pm, when repairs are done. Times at night are moved to the next morning. */
function duringWorkingHours(seconds: number, random: Random): number {
  const secondsOfDay = seconds % secondsPerDay
  const opening = 7 * secondsPerHour
  const closing = 19 * secondsPerHour
  if (secondsOfDay >= opening && secondsOfDay < closing) return seconds
  const midnight = seconds - secondsOfDay
  const nextMorning = secondsOfDay < opening ? midnight + opening : midnight + secondsPerDay + opening
  return nextMorning + random.below(3 * secondsPerHour)
}

interface Hotel extends DemoQuorl {
  language: 'english' | 'german'
  /** IDs of the guest rooms. */
  rooms: number[]
}

function readHotel(db: Database, quorl: DemoQuorl): Hotel {
  const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorl.quorlID)!
  const rooms = db.all<{ ID: number }>(
    "SELECT ID FROM treeNodes WHERE quorlID = ? AND tree = 'locations' AND name GLOB '[0-9]*' ORDER BY ID",
    quorl.quorlID,
  )
  return {
    ...quorl,
    language: language === defaultLanguage ? 'english' : 'german',
    rooms: rooms.map(({ ID }) => ID),
  }
}

/** Returns the kinds of work in a hotel, with the categories, authors and recipients of their entries. */
function readRoutines(db: Database, hotel: Hotel) {
  const peopleOf = (duty: string) =>
    db
      .all<{ userID: number }>(
        'SELECT userID FROM groupMembers JOIN users ON ID = userID WHERE groupID = ? AND NOT isNew ORDER BY ID',
        groupID(db, hotel, duty),
      )
      .map(({ userID }) => userID)
  return routines.map(routine => {
    const { list, tree } = listOfType(db, routine.type, hotel.quorlID)
    const subjects = routine[hotel.language].map(([title, category]) => ({
      title,
      categoryID: nodeID(db, hotel, tree, category)!,
    }))
    return { ...routine, list, subjects, authors: routine.by.flatMap(peopleOf), recipients: peopleOf(routine.doneBy) }
  })
}

type Routine = ReturnType<typeof readRoutines>[number]

/** Returns a random entry of this day. In weeks with a high `slowdown`, the work took longer. */
function createEntry(hotel: Hotel, routine: Routine, midnight: number, slowdown: number, random: Random): PlainEntry {
  const { type, list, takes, rush, subjects, authors, recipients } = routine
  const startSeconds = weightedIndex(random, rush) * secondsPerHour + random.below(secondsPerHour)
  const priority = Number('0111111223'[random.below(10)])
  // Most entries take less time than the average, and some much more. Urgent ones are faster.
  const duration = (takes * secondsPerMinute * slowdown * (5 + random.below(100) ** 2 / 50)) / 40 / (1 + priority)
  let endSeconds = startSeconds + duration
  // Guest requests are also done at night.
  if (type !== 'GUEST') endSeconds = duringWorkingHours(endSeconds, random)

  const createTime = midnight + startSeconds
  const latestEnd = Math.max(createTime, unixNow() - secondsPerHour)
  // The location of some repairs is only described in words.
  const hasTypedLocation = type === 'REPAIR' && random.once(12)
  const deadline = type === 'TASK' ? midnight + 18 * secondsPerHour : 0
  return {
    quorlID: hotel.quorlID,
    list,
    type,
    ...random.pick(subjects),
    text: '',
    createrID: random.pick(authors),
    createTime,
    recipientID: random.pick(recipients),
    state: 'done',
    since: Math.round(Math.min(midnight + endSeconds, latestEnd)),
    deadline,
    dayID: deadline ? dayIDOf(Math.floor(deadline / secondsPerDay)) : 0,
    priority,
    isPublic: random.once(15) ? 0 : 1,
    locationID: hasTypedLocation ? null : random.pick(hotel.rooms),
    locExtra: hasTypedLocation ? random.pick(otherPlaces[hotel.language]) : '',
    checklistID: null,
  }
}

/** Returns the completed entries of a demo hotel over a year. The second hotel has half as many. */
function createYear(db: Database, hotel: Hotel, random: Random): PlainEntry[] {
  const { timezone, house: hotelIndex } = hotel
  const today = localTime(unixNow(), timezone).day
  const hotelRoutines = readRoutines(db, hotel)
  const entries: PlainEntry[] = []
  for (let daysAgo = 365; daysAgo > 0; daysAgo--) {
    const day = today - daysAgo
    const midnight = toUnixTime({ day, seconds: 0 }, timezone)
    const slowdown = badWeeks.get(Math.floor(daysAgo / 7)) ?? 1
    for (const routine of hotelRoutines) {
      const weightOfWeekday = Number(routine.week[weekdayOf(day) - 1])
      const average = (routine.perDay * weightOfWeekday) / 6 / (1 + hotelIndex)
      // The number of entries varies from day to day.
      const count = Math.floor((average * slowdown * (30 + random.below(140)) + random.below(100)) / 100)
      for (let index = 0; index < count; index++) {
        entries.push(createEntry(hotel, routine, midnight, slowdown, random))
      }
    }
  }
  return entries
}

/** Adds a year of completed entries, so that the analytics have something to show. */
export function fillYear(db: Database, quorls: DemoQuorl[]) {
  const random = createRandom(365)
  const entries = quorls.flatMap(quorl => createYear(db, readHotel(db, quorl), random))
  entries.sort((a, b) => a.createTime - b.createTime)
  insertEntries(db, entries.length, index => entries[index]!)
}
