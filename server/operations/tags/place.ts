import type { TaggedPlace } from '../../../api/operations/tags.ts'
import type { TaskEvent, TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { pathTo } from '../../core/org/trees.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import { unixNow } from '../../core/time/time.ts'
import { guestsList, repairsList, tasksList, type TaskList } from '../../tasks/taskLists.ts'
import { findCurrentTasks } from '../../tasks/lists/findCurrentTasks.ts'
import { listReaderOf } from '../../tasks/lists/listSources.ts'
import { taskEvents } from '../../tasks/reading/record.ts'
import { readOccurrencesForList } from '../../tasks/rows.ts'
import { todayIn } from '../works/days.ts'
import { planDay } from '../planning/planDay.ts'
import { findArrivingStay, reservationRecord, staysOn, unitRecord, workRecords } from '../works/records.ts'
import { workRightsOn } from '../works/openWork.ts'
import { workAccessIn } from '../rights.ts'
import { worksInRoom, type UnitRow } from '../works/rows.ts'

/** Maximum number of tasks in each list. More would hide what matters. */
const maxTasks = 30

/**
 * Returns the open tasks at a location, as the user's lists would show them, but only with the current occurrence of
 * each series.
 */
function openTasksAt(db: Database, session: Session, list: TaskList, locationID: number): TaskEvent[] {
  // Leave out the past: occurrences that were missed over the years would leave no space for today's.
  const period = list.byDeadline ? { periodStart: `@${unixNow()}` } : {}
  const filters: TaskListRequest = { filter: 'all', sort: 'priority', locationID, ...period }
  const eventIDs = findCurrentTasks(db, list, listReaderOf(db, session, list), filters, maxTasks)
  return taskEvents(db, session.userID, readOccurrencesForList(db, eventIDs))
}

/** Returns everything that the app shows after a user has scanned the tag of this location. */
export function placeRecord(
  db: Database,
  session: Session,
  quorlID: number,
  locationID: number,
): TaggedPlace | undefined {
  const roomLocationPath = pathTo(db, locationID).map(({ ID, name }) => ({ ID, name }))
  const roomLocation = roomLocationPath.at(-1)
  if (!roomLocation) return undefined
  const tasks = openTasksAt(db, session, tasksList, locationID)
  const place = {
    roomLocation,
    roomLocationPath,
    events: tasks.filter(({ dayID }) => Number(dayID)),
    todos: tasks.filter(({ dayID }) => !Number(dayID)),
    repairs: openTasksAt(db, session, repairsList, locationID),
    guestRequests: openTasksAt(db, session, guestsList, locationID),
  }

  const unit = db.get<UnitRow>(
    "SELECT * FROM workUnits WHERE quorlID = ? AND type = 'location' AND objID = ?",
    quorlID,
    locationID,
  )
  const access = workAccessIn(db, session.userID, quorlID, 'housekeeping')
  if (!unit || !access.readOwn) return { ...place, works: [] }

  const today = todayIn(db, quorlID)
  planDay(db, quorlID, 'housekeeping', today)
  const works = worksInRoom(db, unit.ID, today).filter(work => workRightsOn(db, work, session.userID).read)
  // Don't show any guests: the room is no longer in use, or the user is external, and may not see the guests of rooms
  // where they don't work.
  const showsGuests = works.length > 0 || (unit.isActive && access.isInternal)
  if (!showsGuests) return { ...place, works: [] }
  const arrivingStay = findArrivingStay(staysOn(db, [unit.ID], today), today)
  return {
    ...place,
    workUnit: unitRecord(unit),
    works: workRecords(db, works),
    arrival: arrivingStay && reservationRecord(arrivingStay),
  }
}
