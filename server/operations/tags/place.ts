import type { TaggedPlace } from '../../../api/operations/tags.ts'
import type { TaskEvent, TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { pathTo } from '../../core/house/trees.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { unixNow } from '../../core/time/time.ts'
import { guestsList, repairsList, tasksList, type TaskList } from '../../tasks/kinds.ts'
import { findTasks } from '../../tasks/lists/findTasks.ts'
import { readerOf } from '../../tasks/lists/listSources.ts'
import { taskEvents } from '../../tasks/reading/record.ts'
import { dayOnNow, onUntil, readDaysInList } from '../../tasks/rows.ts'
import { todayIn } from '../works/days.ts'
import { planDay } from '../planning/planDay.ts'
import { comingOn, reservationRecord, staysOn, unitRecord, workRecords } from '../works/records.ts'
import { rightsOn } from '../works/openWork.ts'
import { reachIn } from '../rights.ts'
import { worksInRoom, type UnitRow } from '../works/rows.ts'

/** More would hide what matters. */
const most = 30
/** A daily task has more than thirty that are still to come. */
const mostDays = 1000

/** Of each series the day that is on now, unless that is done. */
const daysOnNow = (db: Database, quorlID: number, eventIDs: number[]) =>
  db.all<{ eventID: number }>(
    `WITH open AS (SELECT value AS eventID FROM json_each(?))
     SELECT ${dayOnNow('SELECT * FROM taskDays AS day WHERE day.taskID = taskDays.taskID AND (isDone OR eventID IN open)')} AS eventID
     FROM taskDays WHERE eventID IN open GROUP BY taskID`,
    JSON.stringify(eventIDs),
    onUntil(timezoneOfQuorl(db, quorlID)),
  )

interface Place {
  quorlID: number
  locationID: number
}

/** What is open at a place, as this person's lists would show it, but for the other days of a series. */
function openAt(db: Database, session: Session, list: TaskList, { quorlID, locationID }: Place): TaskEvent[] {
  // What was missed of a series in years would leave no room for today's.
  const period = list.byDeadline ? { periodStart: `@${unixNow()}` } : {}
  const filters: TaskListRequest = { filter: 'all', sort: 'priority', locationID, ...period }
  const { eventIDs } = findTasks(db, list, readerOf(db, session, list), filters, mostDays)
  const onNow = new Set(daysOnNow(db, quorlID, eventIDs).map(({ eventID }) => eventID))
  const shown = eventIDs.filter(eventID => onNow.has(eventID)).slice(0, most)
  return taskEvents(db, session.userID, readDaysInList(db, shown))
}

/** All that somebody who stands at a door wants to know. */
export function placeRecord(
  db: Database,
  session: Session,
  quorlID: number,
  locationID: number,
): TaggedPlace | undefined {
  const roomLocationPath = pathTo(db, locationID).map(({ ID, name }) => ({ ID, name }))
  const roomLocation = roomLocationPath.at(-1)
  if (!roomLocation) return undefined
  const tasks = openAt(db, session, tasksList, { quorlID, locationID })
  const place = {
    roomLocation,
    roomLocationPath,
    events: tasks.filter(({ dayID }) => Number(dayID)),
    todos: tasks.filter(({ dayID }) => !Number(dayID)),
    repairs: openAt(db, session, repairsList, { quorlID, locationID }),
    guestRequests: openAt(db, session, guestsList, { quorlID, locationID }),
  }
  const unit = db.get<UnitRow>(
    "SELECT * FROM workUnits WHERE quorlID = ? AND type = 'location' AND objID = ?",
    quorlID,
    locationID,
  )
  const reach = reachIn(db, session.userID, quorlID, 'housekeeping')
  if (!unit || !reach.own) return { ...place, works: [] }
  const today = todayIn(db, quorlID)
  planDay(db, quorlID, 'housekeeping', today)
  const works = worksInRoom(db, unit.ID, today).filter(work => rightsOn(db, work, session.userID).read)
  // Nobody cleans there any more; and who comes from outside has no business with the guests of other rooms.
  if (!works.length && !(unit.isActive && reach.isOfHouse)) return { ...place, works: [] }
  const coming = comingOn(staysOn(db, [unit.ID], today), today)
  return {
    ...place,
    workUnit: unitRecord(unit),
    works: workRecords(db, works),
    ...(coming && { arrival: reservationRecord(coming) }),
  }
}
