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
import { workAccessIn } from './rights.ts'
import { roomTypesOf } from './labels/roomTypes.ts'
import { worksFor, worksOfDay, type WorkRow } from './works/rows.ts'

type Order = 'priority' | 'roomName' | 'eta' | 'etd'

const noTime = Number.MAX_SAFE_INTEGER
/** Work in progress comes first, and work that can't start yet comes last. */
const sortStage = (status: WorkStatus) =>
  status === 'in_progress' || status === 'paused' ? 0 : status === 'waiting' ? 2 : status === 'delay' ? 3 : 1

/** Sort keys, the most important one first. Works with equal keys are sorted by the room's name. */
const sortKeys: Record<Order, (work: WorkRow) => number[]> = {
  priority: ({ status, priority, eta }) => [
    sortStage(status),
    status === 'rework' ? 0 : 1,
    priority ?? 11,
    eta ?? noTime,
  ],
  roomName: () => [],
  eta: ({ eta, priority }) => [eta ?? noTime, priority ?? 11],
  etd: ({ etd, priority }) => [etd ?? noTime, priority ?? 11],
}

function sorted(db: Database, works: WorkRow[], order: Order): WorkRow[] {
  const names = new Map(
    db
      .all<{ ID: number; name: string }>(
        'SELECT ID, name FROM workUnits WHERE ID IN (SELECT value FROM json_each(?))',
        JSON.stringify(works.map(({ unitID }) => unitID)),
      )
      .map(({ ID, name }) => [ID, name]),
  )
  const { compare } = new Intl.Collator('en', { numeric: true })
  const keys = new Map(works.map(work => [work, sortKeys[order](work)]))
  return works.toSorted((a, b) => {
    const otherKeys = keys.get(b)!
    const difference = keys
      .get(a)!
      .map((key, at) => key - otherKeys[at]!)
      .find(Boolean)
    return difference ?? compare(names.get(a.unitID)!, names.get(b.unitID)!)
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
  const failures = quorlIDs.flatMap(quorlID => {
    try {
      planDay(server.db, quorlID, flavour, day)
      return []
    } catch (err) {
      return { quorlID, err }
    }
  })
  if (failures.length && failures.length === quorlIDs.length) throw failures[0]!.err
  for (const { quorlID, err } of failures) log.error({ err }, `Planning the day of hotel ${quorlID} failed`)
}

const noon = 12 * secondsPerHour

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
    (request): WorkListAnswer => {
      const { body } = request
      const session = sessionOf(request)
      const flavour = body.basicSettingsType ?? 'housekeeping'
      const mainQuorlID = requireWorkAccess(request, body.quorlID, flavour)
      const userID = Number(body.userID)
      const isSelf = userID === session.userID
      const accessByQuorl = new Map(
        visibleQuorls(db, session)
          .open.filter(ID => ID === mainQuorlID || body.otherQuorls?.some(other => Number(other) === ID))
          .filter(ID => productsOf(db, ID).includes(flavour))
          .map(ID => [ID, workAccessIn(db, session.userID, ID, flavour)]),
      )
      const quorlIDs = [...accessByQuorl].filter(([, reach]) => (isSelf ? reach.own : reach.all)).map(([ID]) => ID)
      const day = requireDay(body.day)
      planAll(request, quorlIDs, flavour, day)

      const inProgressSince = day === todayIn(db, mainQuorlID) ? unixNow() - maxWorkSeconds : null
      const works = worksFor(db, userID, quorlIDs, flavour, day, inProgressSince).filter(work => {
        // Unassigned work is only for internal users.
        if (!work.userID && !accessByQuorl.get(work.quorlID)!.isInternal) return false
        return body.routineID
          ? work.status === body.filterStatus && work.routineID === Number(body.routineID)
          : isActionable(work.status, work.previousID !== null)
      })
      return { success: true, workList: workRecords(db, sorted(db, works, body.orderBy)) }
    },
  )

  app.get(
    '/ppm/workGroups/mine',
    { schema: { querystring: objectSchema<{ day: string }>({ day: { type: 'string', pattern: '^[0-9]{1,11}$' } }) } },
    (request): MaintenanceAnswer => {
      const session = sessionOf(request)
      const { userID } = session
      // The request contains midnight on the device's clock. At noon, it is the same date in hotels of other time
      // zones.
      const { day } = localTime(Number(request.query.day) + noon, timezoneOf(db, userID))
      const accessByQuorl = new Map(
        visibleQuorls(db, session)
          .open.filter(ID => productsOf(db, ID).includes('ppm'))
          .map(ID => [ID, workAccessIn(db, userID, ID, 'ppm')] as const)
          .filter(([, reach]) => reach.own),
      )
      planAll(request, [...accessByQuorl.keys()], 'ppm', day)
      const mayTake = acceptanceCheck(db)
      const works = worksFor(db, userID, [...accessByQuorl.keys()], 'ppm', day).filter(
        work =>
          work.status !== 'inactive' &&
          (work.userID ||
            (accessByQuorl.get(work.quorlID)!.isInternal && !isFinished(work.status) && mayTake(work, userID))),
      )
      return { success: true, workGroups: workRecords(db, sorted(db, works, 'priority')) }
    },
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
      const quorlID = requireWorkAccess(request, request.body.quorlID, flavour, 'all')
      const day = requireDay(request.body.day)
      planDay(db, quorlID, flavour, day)
      const works = worksOfDay(db, quorlID, flavour, day)
      const roomTypes = roomTypesOf(db, quorlID, flavour)
      const workList = workRecords(db, works)
      workList.forEach((work, at) => {
        const workSetting = { settingGroup: roomTypes.get(works[at]!.roomTypeID)! }
        for (const entry of Object.values(work.works)) entry.workSetting = workSetting
      })
      return { success: true, workList }
    },
  )
}
