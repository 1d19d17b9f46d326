import type { Answer, Id } from '../../api/common.ts'
import { defaultColors } from '../../api/operations/works/colors.ts'
import type { Flavour, WorkSection, WorkUnit } from '../../api/operations/works/rooms.ts'
import type {
  DailyStepGroup,
  HousekeepingSettings,
  Routine,
  SettingGroup,
  SetupState,
} from '../../api/operations/works/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { isInternalSql } from '../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { textsForRequest } from '../core/texts.ts'
import { isReadableSql } from '../tasks/rights.ts'
import { requireDay } from './requestedDays.ts'
import { labelRecord, labelsOfQuorl } from './labels/labels.ts'
import { routineRecord, settingsOf, translatedRoutines } from './operationsSettings.ts'
import { flavourSchema, requireWorkAccess } from './works/openWork.ts'
import { unitRecord } from './works/records.ts'
import { workAccessIn } from './rights.ts'
import { settingGroups } from './labels/roomTypes.ts'
import type { UnitRow } from './works/rows.ts'

/** Groups the enabled routines that are planned together. */
function stepGroups(routines: Routine[]): DailyStepGroup[] {
  const enabledRoutines = routines.filter(({ enabled }) => enabled === '1')
  const routinesByGroup = Map.groupBy(enabledRoutines, ({ group }) => group)
  return [...routinesByGroup].map(([group, groupRoutines]) => ({
    group,
    name: groupRoutines.map(({ name }) => name).join(', '),
    steps: groupRoutines.map(({ ID }) => ({ name: 'workAllocation', routineID: ID, group })),
    involvedRoutines: groupRoutines.map(({ ID }) => ID),
    involvedRoutineTypes: groupRoutines.map(({ type }) => type),
  }))
}

/** Returns the number of open repairs at each location. Only counts those that the reader may see. */
function countOpenRepairs(db: Database, quorlID: number, readerID: number): Map<number, number> {
  const rows = db.all<{ locationID: number; count: number }>(
    `SELECT locationID, count(*) AS count FROM taskDays
     WHERE quorlID = ?2 AND list = 'repair' AND isDone = 0 AND locationID IS NOT NULL AND ${isReadableSql}
     GROUP BY locationID`,
    readerID,
    quorlID,
  )
  return new Map(rows.map(({ locationID, count }) => [locationID, count]))
}

interface QuorlRequest {
  quorlID: Id
  /** Day of which the list of rooms shows the arrivals. */
  day?: string
}

/** Returns the hotel's ID, or throws if the user has access to neither housekeeping nor maintenance. */
function requireAnyAccess(request: FastifyRequest<{ Body: { quorlID: Id } }>, may: 'readOwn' | 'readAll'): number {
  const quorlID = requireQuorl(request, request.body.quorlID)
  const { userID } = sessionOf(request)
  const hasAccess = (['housekeeping', 'ppm'] as const).some(
    flavour => workAccessIn(request.server.db, userID, quorlID, flavour)[may],
  )
  if (!hasAccess) throw new HttpError(403, 'You don’t have permission to do this.')
  return quorlID
}

/** Lists the rooms and machines with their open repairs. External users only see those where they work. */
function listWorkUnits(request: FastifyRequest<{ Body: QuorlRequest }>): Answer & { workUnits: WorkUnit[] } {
  const { db } = request.server
  const quorlID = requireAnyAccess(request, 'readOwn')
  const { userID } = sessionOf(request)
  const { day } = request.body
  const openRepairs = countOpenRepairs(db, quorlID, userID)
  const units = db.all<UnitRow & { eta: number | null }>(
    `SELECT *, (SELECT min(eta) FROM stays
         WHERE unitID = workUnits.ID AND state = 'expected' AND +arrival = ?3 AND departure > ?3) AS eta
       FROM workUnits
       WHERE quorlID = ?2
         AND (${isInternalSql('?2')} OR EXISTS (SELECT 1 FROM works WHERE unitID = workUnits.ID AND userID = ?1))
       ORDER BY ID`,
    userID,
    quorlID,
    day ? requireDay(day) : null,
  )
  const workUnits = units.map(unit => ({
    ...unitRecord(unit),
    openRepairs: unit.type === 'location' ? openRepairs.get(unit.objID) : undefined,
    eta: unit.eta ?? undefined,
  }))
  return { success: true, workUnits }
}

/** Routes for the settings of housekeeping and maintenance. */
export function operationsSetupRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/getSetupState.json',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; day?: string; type: Flavour | null }>(
          { quorlID: idSchema, type: flavourSchema },
          { day: stringSchema(10) },
        ),
      },
    },
    (request): SetupState => {
      const { type } = request.body
      const flavour = type ?? 'housekeeping'
      const quorlID = requireWorkAccess(request, request.body.quorlID, flavour)
      const settings = settingsOf(db, quorlID, flavour)
      const routines = translatedRoutines(db, quorlID, flavour, textsForRequest(request)).map(routineRecord)
      return {
        success: true,
        oneTimeSetupSteps: [],
        dailySetupSteps: stepGroups(routines),
        settings,
        defaultColors,
        routines,
        labels: labelsOfQuorl(db, quorlID, flavour).map(labelRecord),
      }
    },
  )

  app.post(
    '/housekeeping/settings.json',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; type: Flavour }>({
          quorlID: idSchema,
          type: { enum: ['housekeeping', 'ppm'] },
        }),
      },
    },
    (request): Answer & { settings: HousekeepingSettings } => {
      const { type } = request.body
      const quorlID = requireWorkAccess(request, request.body.quorlID, type)
      return { success: true, settings: settingsOf(db, quorlID, type) }
    },
  )

  app.post(
    '/housekeeping/routines.json',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; basicSettingsType?: Flavour }>(
          { quorlID: idSchema },
          { basicSettingsType: flavourSchema },
        ),
      },
    },
    (request): Answer & { routines: Routine[] } => {
      const { basicSettingsType } = request.body
      const quorlID = requireWorkAccess(request, request.body.quorlID, basicSettingsType ?? 'housekeeping')
      const routines = translatedRoutines(db, quorlID, basicSettingsType, textsForRequest(request))
      return { success: true, routines: routines.map(routineRecord) }
    },
  )

  const ofQuorl = { schema: { body: objectSchema<QuorlRequest>({ quorlID: idSchema }, { day: stringSchema(10) }) } }

  app.post('/housekeeping/workSections.json', ofQuorl, (request): Answer & { workSections: WorkSection[] } => ({
    success: true,
    workSections: db.all(
      'SELECT ID, name FROM workSections WHERE quorlID = ? ORDER BY ID',
      requireAnyAccess(request, 'readAll'),
    ),
  }))

  app.post('/housekeeping/workUnits.json', ofQuorl, listWorkUnits)

  app.post(
    '/housekeeping/settingGroup/getAll',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; basicSettingsType?: Flavour }>(
          { quorlID: idSchema },
          { basicSettingsType: flavourSchema },
        ),
      },
    },
    (request): Answer & { settingGroups: SettingGroup[] } => ({
      success: true,
      settingGroups: settingGroups(db, requireAnyAccess(request, 'readAll'), request.body.basicSettingsType),
    }),
  )
}
