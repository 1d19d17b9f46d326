import type { Id } from '../../api/common.ts'
import type { Day } from '../../api/time/days.ts'
import type { MaintenanceAnswer, WorkListAnswer } from '../../api/operations/works/records.ts'
import type { Flavour } from '../../api/operations/works/rooms.ts'
import { isFinished, isActionable, workStatuses, type WorkStatus } from '../../api/operations/works/steps.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { timezoneOf } from '../core/org/people.ts'
import { productsOf } from '../core/org/tools.ts'
import { sessionOf } from '../core/org/access.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { localTime } from '../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../core/time/time.ts'
import { requireDay } from './requestedDays.ts'
import { flavourSchema, requireWorkAccess } from './works/openWork.ts'
import { maxWorkSeconds } from './planning/beginDay.ts'
import { todayIn } from './works/days.ts'
import { planDay } from './planning/planDay.ts'
import { workRecords } from './works/records.ts'
import { acceptanceCheck } from './works/recipients.ts'
import { workAccessIn, type WorkAccess } from './rights.ts'
import { roomTypesOf } from './labels/roomTypes.ts'
import { worksFor, worksOfDay, type WorkRow } from './works/rows.ts'

type Order = 'priority' | 'roomName' | 'eta' | 'etd'

const noTime = Number.MAX_SAFE_INTEGER
/** Returns a sort key: work in progress comes first, and work that can't start yet comes last. */
function sortStage(status: WorkStatus): number {
  switch (status) {
    case 'in_progress':
    case 'paused':
      return 0
    case 'waiting':
      return 2
    case 'delay':
      return 3
    default:
      return 1
  }
}

/** The priority of works without one. It comes after all others, which are from 1 to 10. */
const noPriority = 11

/** Sort keys, the most important one first. Works with equal keys are sorted by the room's name. */
const sortKeys: Record<Order, (work: WorkRow) => number[]> = {
  priority: ({ status, priority, eta }) => [
    sortStage(status),
    status === 'rework' ? 0 : 1,
    priority ?? noPriority,
    eta ?? noTime,
  ],
  roomName: () => [],
  eta: ({ eta, priority }) => [eta ?? noTime, priority ?? noPriority],
  etd: ({ etd, priority }) => [etd ?? noTime, priority ?? noPriority],
}

function sortWorks(db: Database, works: WorkRow[], order: Order): WorkRow[] {
  const units = db.all<{ ID: number; name: string }>(
    'SELECT ID, name FROM workUnits WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(works.map(({ unitID }) => unitID)),
  )
  const unitNames = new Map(units.map(({ ID, name }) => [ID, name]))
  const keysByWork = new Map(works.map(work => [work, sortKeys[order](work)]))
  const { compare } = new Intl.Collator('en', { numeric: true })
  return works.toSorted((a, b) => {
    const keysOfB = keysByWork.get(b)!
    for (const [index, keyOfA] of keysByWork.get(a)!.entries()) {
      const difference = keyOfA - keysOfB[index]!
      if (difference) return difference
    }
    return compare(unitNames.get(a.unitID)!, unitNames.get(b.unitID)!)
  })
}

interface UserWorksRequest {
  userID: Id
  day: string
  filterStatus: WorkStatus
  quorlID: Id
  orderBy: Order
  basicSettingsType: Flavour
  routineID?: Id
  otherQuorls?: Id[]
}

/** Plans the day in these hotels. If planning fails in one of them, users still see their works in the others. */
function planAll({ server, log }: FastifyRequest, quorlIDs: number[], flavour: Flavour, day: Day) {
  const failures: { quorlID: number; err: unknown }[] = []
  for (const quorlID of quorlIDs) {
    try {
      planDay(server.db, quorlID, flavour, day)
    } catch (err) {
      failures.push({ quorlID, err })
    }
  }
  if (failures.length && failures.length === quorlIDs.length) throw failures[0]!.err
  for (const { quorlID, err } of failures) log.error({ err }, `Planning the day of hotel ${quorlID} failed`)
}

/** Returns the user's access to the works in these hotels, by hotel. Leaves out hotels that don't have this module. */
function accessByQuorl(db: Database, userID: number, quorlIDs: number[], flavour: Flavour): Map<number, WorkAccess> {
  const quorlsWithModule = quorlIDs.filter(ID => productsOf(db, ID).includes(flavour))
  return new Map(quorlsWithModule.map(ID => [ID, workAccessIn(db, userID, ID, flavour)]))
}

const noon = 12 * secondsPerHour

/** Lists the open works of a user, and the unassigned ones, in one or several hotels. */
function listUserWorks(request: FastifyRequest<{ Body: UserWorksRequest }>): WorkListAnswer {
  const { db } = request.server
  const { body } = request
  const session = sessionOf(request)
  const flavour = body.basicSettingsType ?? 'housekeeping'
  const mainQuorlID = requireWorkAccess(request, body.quorlID, flavour)
  const userID = Number(body.userID)
  const isOwnList = userID === session.userID

  const requestedIDs = [mainQuorlID, ...(body.otherQuorls ?? []).map(Number)]
  const visibleIDs = visibleQuorls(db, session).accessibleIDs.filter(ID => requestedIDs.includes(ID))
  const access = accessByQuorl(db, session.userID, visibleIDs, flavour)
  const quorlIDs = [...access.keys()].filter(ID => {
    const { readOwn, readAll } = access.get(ID)!
    return isOwnList ? readOwn : readAll
  })
  const day = requireDay(body.day)
  planAll(request, quorlIDs, flavour, day)

  // Today's list also contains what the user began before midnight, unless they forgot to end it.
  const inProgressSince = day === todayIn(db, mainQuorlID) ? unixNow() - maxWorkSeconds : null
  const works = worksFor(db, userID, quorlIDs, flavour, day, inProgressSince).filter(work => {
    // Unassigned work is only for internal users.
    if (!work.userID && !access.get(work.quorlID)!.isInternal) return false
    if (!body.routineID) return isActionable(work.status, work.previousID !== null)
    return work.status === body.filterStatus && work.routineID === Number(body.routineID)
  })
  return { success: true, workList: workRecords(db, sortWorks(db, works, body.orderBy)) }
}

/** Lists the maintenance of the signed-in user in all hotels, and the unassigned work that they may accept. */
function listOwnMaintenance(request: FastifyRequest<{ Querystring: { day: string } }>): MaintenanceAnswer {
  const { db } = request.server
  const session = sessionOf(request)
  const { userID } = session
  // The request contains midnight on the device's clock. At noon, it is the same date in hotels of other time
  // zones.
  const { day } = localTime(Number(request.query.day) + noon, timezoneOf(db, userID))
  const access = accessByQuorl(db, userID, visibleQuorls(db, session).accessibleIDs, 'ppm')
  const quorlIDs = [...access.keys()].filter(ID => access.get(ID)!.readOwn)
  planAll(request, quorlIDs, 'ppm', day)

  const mayAccept = acceptanceCheck(db)
  const works = worksFor(db, userID, quorlIDs, 'ppm', day).filter(work => {
    if (work.status === 'inactive') return false
    if (work.userID) return true
    const { isInternal } = access.get(work.quorlID)!
    return isInternal && !isFinished(work.status) && mayAccept(work, userID)
  })
  return { success: true, workGroups: workRecords(db, sortWorks(db, works, 'priority')) }
}

/** Routes that list the works of a day, for one user or for the whole hotel. */
export function workListRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/allocatedWork/getByUser',
    {
      schema: {
        body: objectSchema<UserWorksRequest>(
          {
            userID: idSchema,
            day: stringSchema(10),
            filterStatus: { enum: workStatuses },
            quorlID: idSchema,
            orderBy: { enum: Object.keys(sortKeys) },
            basicSettingsType: flavourSchema,
          },
          { routineID: idSchema, otherQuorls: { type: 'array', items: idSchema, maxItems: 1000 } },
        ),
      },
    },
    listUserWorks,
  )

  app.get(
    '/ppm/workGroups/mine',
    { schema: { querystring: objectSchema<{ day: string }>({ day: { type: 'string', pattern: '^[0-9]{1,11}$' } }) } },
    listOwnMaintenance,
  )

  app.post(
    '/housekeeping/works.json',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; day: string; basicSettingsType: Flavour }>({
          quorlID: idSchema,
          day: stringSchema(10),
          basicSettingsType: flavourSchema,
        }),
      },
    },
    (request): WorkListAnswer => {
      const flavour = request.body.basicSettingsType ?? 'housekeeping'
      const quorlID = requireWorkAccess(request, request.body.quorlID, flavour, 'readAll')
      const day = requireDay(request.body.day)
      planDay(db, quorlID, flavour, day)
      const works = worksOfDay(db, quorlID, flavour, day)
      const roomTypes = roomTypesOf(db, quorlID, flavour)
      const workList = workRecords(db, works)
      for (const [index, { roomTypeID }] of works.entries()) {
        const workSetting = { settingGroup: roomTypes.get(roomTypeID)! }
        for (const entry of Object.values(workList[index]!.works)) entry.workSetting = workSetting
      }
      return { success: true, workList }
    },
  )
}
