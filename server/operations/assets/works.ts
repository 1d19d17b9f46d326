import type { AssetWork, AssetWorkAnswer } from '../../../api/operations/assets.ts'
import type { Id } from '../../../api/common.ts'
import { parseDay, type Day } from '../../../api/time/days.ts'
import { daysIn, type Series } from '../../../api/time/repeats.ts'
import type { WorkStatus } from '../../../api/operations/works/steps.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { idSchema, objectSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { todayIn } from '../works/days.ts'
import { dayText, dueSince } from '../works/records.ts'
import { openAsset } from './rights.ts'
import type { AssetRow } from './rows.ts'

interface PlannedWork {
  ID: number
  userID: number | null
  status: WorkStatus
  since: number | null
  day: Day
  planned: Day | null
  routineID: number
  routineType: string
  roomTypeID: number
  name: string
}

/** Maximum number of works in a response. This is enough for a year of daily maintenance. */
const maxWorks = 400
/** Number of future dates per round if the request has no end date. */
const nextPerRound = 3

const assetUnitsSql = "(SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?1)"

const readExistingWorks = (db: Database, { ID }: AssetRow, from: Day, to: Day) =>
  db.all<PlannedWork>(
    `SELECT works.ID, userID, status, since, day, planned, routineID, routines.type AS routineType, roomTypeID, roomTypes.name
     FROM works JOIN routines ON routines.ID = routineID JOIN roomTypes ON roomTypes.ID = roomTypeID
     WHERE unitID IN ${assetUnitsSql} AND works.flavour = 'ppm' AND day BETWEEN ?2 AND ?3
     ORDER BY day DESC, works.ID LIMIT ${maxWorks}`,
    ID,
    from,
    to,
  )

/** A maintenance round of the asset. `timing` is its schedule as JSON. */
interface Round extends Pick<PlannedWork, 'routineID' | 'routineType' | 'roomTypeID' | 'name'> {
  timing: string
}

/**
 * Returns the future maintenance of an asset for which no works exist yet, calculated from the schedules of its rounds.
 */
function futureWorks(db: Database, { ID }: AssetRow, today: Day, from: Day, to?: Day): PlannedWork[] {
  const rounds = db.all<Round>(
    `SELECT roomTypes.ID AS roomTypeID, roomTypes.name, timing, routineID, routines.type AS routineType
     FROM roomTypeUnits JOIN roomTypes ON roomTypes.ID = roomTypeUnits.roomTypeID
       JOIN settingGroups ON settingGroups.roomTypeID = roomTypes.ID JOIN routines ON routines.ID = routineID
       JOIN workUnits ON workUnits.ID = unitID AND workUnits.isActive
     WHERE unitID IN ${assetUnitsSql} AND roomTypes.flavour = 'ppm' AND timing IS NOT NULL AND settingGroups.isActive AND isEnabled`,
    ID,
  )
  const firstDay = Math.max(from, today + 1)
  const maxDays = to === undefined ? nextPerRound : maxWorks
  return rounds.flatMap(({ timing, ...round }) => {
    const days = daysIn(JSON.parse(timing) as Series, firstDay, to, maxDays)
    return days.map(day => ({ ...round, ID: 0, userID: null, status: 'open', since: null, day, planned: null }))
  })
}

const recordOf = (work: PlannedWork, quorlID: number, timezone: string): AssetWork => ({
  ID: work.ID,
  quorlID,
  userID: work.userID ?? 0,
  routineID: work.routineID,
  routineType: work.routineType,
  workStatus: work.status,
  since: work.since ?? undefined,
  day: toUnixTime({ day: work.day, seconds: 0 }, timezone),
  date: dayText(work.day),
  dueSince: dueSince(work),
  tasks: [{ ID: work.roomTypeID, name: work.name, routineID: work.routineID, superSettingGroupID: work.roomTypeID }],
})

interface AssetWorksRequest {
  objID: Id
  type: 'asset'
  basicSettingsType: 'ppm'
  minDate?: string | null
  maxDate?: string | null
}

/** Route for the past and future maintenance of an asset. */
export function assetWorkRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/assetManagement/workPerWorkUnit',
    {
      schema: {
        body: objectSchema<AssetWorksRequest>(
          { objID: idSchema, type: { enum: ['asset'] }, basicSettingsType: { enum: ['ppm'] } },
          { minDate: nullableStringSchema(10), maxDate: nullableStringSchema(10) },
        ),
      },
    },
    (request): AssetWorkAnswer => {
      const { objID, minDate, maxDate } = request.body
      const asset = openAsset(request, objID)
      const { quorlID } = asset
      const timezone = timezoneOfQuorl(db, quorlID)
      const from = parseDay(minDate) ?? 0
      const to = parseDay(maxDate)

      const existingWorks = readExistingWorks(db, asset, from, to ?? 1e7)
      const dateKey = ({ roomTypeID, day }: PlannedWork) => `${roomTypeID} ${day}`
      const existingDates = new Set(existingWorks.map(dateKey))
      const scheduledWorks = futureWorks(db, asset, todayIn(db, quorlID), from, to)
      const newWorks = scheduledWorks.filter(work => !existingDates.has(dateKey(work)))
      const works = [...existingWorks, ...newWorks].sort((a, b) => a.day - b.day)
      return { success: true, work: works.map(work => recordOf(work, quorlID, timezone)) }
    },
  )
}
