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
  const all = [...weights].flatMap((weight, at) => Array<number>(Number(weight)).fill(at))
  return random.pick(all)
}

/** Returns a time between 7 am and 7 pm, when repairs are done. Times at night are moved to the next morning. */
function duringWorkingHours(seconds: number, random: Random): number {
  const time = seconds % secondsPerDay
  if (time >= 7 * secondsPerHour && time < 19 * secondsPerHour) return seconds
  const morning = seconds - time + (time < 7 * secondsPerHour ? 0 : secondsPerDay)
  return morning + 7 * secondsPerHour + random.below(3 * secondsPerHour)
}

/** Yields the completed entries of a demo hotel over a year. The second hotel has half as many. */
function* yearOf(
  db: Database,
  place: DemoQuorl,
  language: 'english' | 'german',
  random: Random,
): Generator<PlainEntry> {
  const { quorlID, timezone } = place
  const now = unixNow()
  const today = localTime(now, timezone).day
  const peopleOf = (duty: string) =>
    db
      .all<{ userID: number }>(
        'SELECT userID FROM groupMembers JOIN users ON ID = userID WHERE groupID = ? AND NOT isNew ORDER BY ID',
        groupID(db, place, duty),
      )
      .map(({ userID }) => userID)
  const rooms = db
    .all<{ ID: number }>(
      "SELECT ID FROM treeNodes WHERE quorlID = ? AND tree = 'locations' AND name GLOB '[0-9]*' ORDER BY ID",
      quorlID,
    )
    .map(({ ID }) => ID)

  const routinesWithStaff = routines.map(routine => {
    const { list, tree } = listOfType(db, routine.type, quorlID)
    const things = routine[language].map(([title, category]) => ({
      title,
      categoryID: nodeID(db, place, tree, category)!,
    }))
    return { ...routine, list, things, creaters: routine.by.flatMap(peopleOf), doers: peopleOf(routine.doneBy) }
  })

  function createEntry(routine: (typeof routinesWithStaff)[number], midnight: number, slowdown: number): PlainEntry {
    const { type, list, takes, rush, things, creaters, doers } = routine
    const begins = weightedIndex(random, rush) * secondsPerHour + random.below(secondsPerHour)
    const priority = Number('0111111223'[random.below(10)])
    // Most entries take less time than the average, and some much more. Urgent ones are faster.
    const took = (takes * secondsPerMinute * slowdown * (5 + random.below(100) ** 2 / 50)) / 40 / (1 + priority)
    const done = midnight + (type === 'GUEST' ? begins + took : duringWorkingHours(begins + took, random))
    const createTime = midnight + begins
    const since = Math.round(Math.min(done, Math.max(createTime, now - secondsPerHour)))
    const isTyped = type === 'REPAIR' && random.once(12)
    const deadline = type === 'TASK' ? midnight + 18 * secondsPerHour : 0
    return {
      quorlID,
      list,
      type,
      ...random.pick(things),
      text: '',
      createrID: random.pick(creaters),
      createTime,
      recipientID: random.pick(doers),
      state: 'done',
      since,
      deadline,
      dayID: deadline ? dayIDOf(Math.floor(deadline / secondsPerDay)) : 0,
      priority,
      isPublic: random.once(15) ? 0 : 1,
      locationID: isTyped ? null : random.pick(rooms),
      locExtra: isTyped ? random.pick(otherPlaces[language]) : '',
      checklistID: null,
    }
  }

  for (let ago = 365; ago > 0; ago--) {
    const midnight = toUnixTime({ day: today - ago, seconds: 0 }, timezone)
    const slowdown = badWeeks.get(Math.floor(ago / 7)) ?? 1
    for (const routine of routinesWithStaff) {
      const average = (routine.perDay * Number(routine.week[weekdayOf(today - ago) - 1])) / 6 / (1 + place.house)
      // The number of entries varies from week to week.
      const count = Math.floor((average * slowdown * (30 + random.below(140)) + random.below(100)) / 100)
      for (let one = 0; one < count; one++) yield createEntry(routine, midnight, slowdown)
    }
  }
}

/** Adds a year of completed entries, so that the analytics have something to show. */
export function fillYear(db: Database, places: DemoQuorl[]) {
  const random = createRandom(365)
  const entries = places.flatMap(place => {
    const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', place.quorlID)!
    return [...yearOf(db, place, language === defaultLanguage ? 'english' : 'german', random)]
  })
  entries.sort((a, b) => a.createTime - b.createTime)
  insertEntries(db, entries.length, at => entries[at]!)
}
