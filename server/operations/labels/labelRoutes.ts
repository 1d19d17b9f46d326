import type { Answer, Id } from '../../../api/common.ts'
import {
  cleansNever,
  type HousekeepingLabel,
  type LabelList,
  type LabelOptions,
  type LabelSaveAnswer,
  type LabelSaveRequest,
} from '../../../api/operations/works/labels.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  idOrNull,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
  timeSchema,
} from '../../core/requests/schemas.ts'
import { recordEdit } from '../../entries/editing/edits.ts'
import { labelRecord, labelsOfQuorl, labelWithChecklists, labelRef, type LabelRow } from './labels.ts'
import { flavourSchema, requireWorkAccess } from '../works/openWork.ts'
import { invalidatePlanningRules } from '../works/days.ts'

const ids = { type: 'array', items: idSchema, maxItems: 10_000 }
const count = { type: 'integer', minimum: 1, maximum: 1000 }
const minutes = { type: 'integer', minimum: 0, maximum: 1439 }
const weekdays = {
  type: 'array',
  items: { enum: ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'] },
  maxItems: 7,
}
const options: Record<keyof LabelOptions, object> = {
  allowAllActivation: scalarSchema,
  refreshAfter: count,
  repeatStep: count,
  repeatType: stringSchema(60),
  repeatNextDate: timeSchema,
  etaStart: minutes,
  etaEnd: minutes,
  etdStart: minutes,
  etdEnd: minutes,
  criticalTimeDiff: minutes,
  allowActivationForWorkUnit: scalarSchema,
  allowedGroupsToActivate: ids,
  activateButtonText: stringSchema(250),
  allowDeactivationForWorkUnit: scalarSchema,
  allowedGroupsToDeactivate: ids,
  deactivateButtonText: stringSchema(250),
  intervalApplyType: stringSchema(60),
  cleaningStep: count,
  skipWeekDays: weekdays,
  cleaningDays: weekdays,
  skipCleaningStep: count,
  isGreenOption: scalarSchema,
  activePMSLabels: ids,
  cleaningDayLabels: ids,
  allowedLabels: ids,
  activateChecklistOnSkippedDay: scalarSchema,
}

const credits = { type: 'number', minimum: 0, maximum: 10_000, nullable: true }
const condition = objectSchema({}, { credits, checklistID: optionalIdSchema })
const conditions = objectSchema({}, { checkin: condition, stay: condition, checkout: condition, commonArea: condition })
const roles = ['refresh', 'linenChange', 'earlyCheckin', 'lateCheckout', 'critical', 'rush', 'interval', 'greenOption']
const labelSchema = objectSchema<LabelSaveRequest>(
  {
    name: stringSchema(250, 1),
    color: { type: 'string', pattern: '^#[0-9a-fA-F]{6}$' },
    quorlID: idSchema,
    basicSettingsType: flavourSchema,
    activeSettingGroups: { anyOf: [{ const: 'all' }, ids] },
    activeRoutines: { type: 'object', additionalProperties: conditions, maxProperties: 100 },
  },
  {
    ID: idOrNull,
    defaultCredits: credits,
    priority: { type: 'integer', minimum: 1, maximum: 10, nullable: true },
    role: { enum: [...roles, null] },
    options: objectSchema({}, options),
    createrType: nullableStringSchema(60),
    createrID: optionalIdSchema,
    checklistID: optionalIdSchema,
    version: { type: 'integer' },
  },
)

/** The columns of a label that users can edit. */
type Columns = Omit<LabelRow, 'ID' | 'quorlID' | 'flavour' | 'activationStatus'>

const findLabel = (db: Database, quorlID: Id, ID: Id) =>
  db.get<LabelRow>('SELECT * FROM workLabels WHERE ID = ? AND quorlID = ?', Number(ID), Number(quorlID))

/** Returns the IDs of the checklists that a label and its settings use. */
function checklistsOf({
  checklistID,
  activeRoutines,
}: Pick<HousekeepingLabel, 'checklistID' | 'activeRoutines'>): number[] {
  const settings = Object.values(activeRoutines).flatMap(conditionSettings => Object.values(conditionSettings))
  return [checklistID, ...settings.map(setting => setting.checklistID)].map(Number).filter(Boolean)
}

/**
 * Returns the room types of these setting groups as JSON, or null for all. Throws if none is left, since null would be
 * wrong then.
 */
function readRoomTypes(db: Database, quorlID: number, flavour: Flavour, groups: 'all' | Id[]): string | null {
  if (groups === 'all') return null
  const roomTypes = db.all<{ ID: number }>(
    `SELECT DISTINCT roomTypes.ID FROM settingGroups JOIN roomTypes ON roomTypes.ID = roomTypeID
     WHERE quorlID = ? AND flavour = ? AND settingGroups.ID IN (SELECT value FROM json_each(?)) ORDER BY roomTypes.ID`,
    quorlID,
    flavour,
    JSON.stringify(groups.map(Number)),
  )
  if (!roomTypes.length) throw new HttpError(409, 'You have to activate this label for at least one room type!')
  return JSON.stringify(roomTypes.map(({ ID }) => ID))
}

/** Returns the settings for the routines that exist in the hotel. Throws if there are none. */
function readRoutines(
  db: Database,
  quorlID: number,
  flavour: Flavour,
  requested: LabelSaveRequest['activeRoutines'],
): HousekeepingLabel['activeRoutines'] {
  const routines = db.all<{ ID: number }>('SELECT ID FROM routines WHERE quorlID = ? AND flavour = ?', quorlID, flavour)
  const activeRoutines = routines.filter(({ ID }) => requested[ID])
  if (!activeRoutines.length) {
    throw new HttpError(409, 'You have to activate this label for at least one workflow!')
  }
  const settings = activeRoutines.map(({ ID }) => {
    const conditionSettings = Object.entries(requested[ID]!).map(([settingCondition, setting]) => [
      settingCondition,
      { credits: setting.credits ?? null, checklistID: Number(setting.checklistID ?? 0) },
    ])
    return [ID, Object.fromEntries(conditionSettings)]
  })
  return Object.fromEntries(settings)
}

/** Throws unless each checklist is used by one of the hotel's labels, or was created by this user. */
function requireChecklists(db: Database, quorlID: number, userID: number, checklistIDs: number[]) {
  const labels = [...labelsOfQuorl(db, quorlID, 'housekeeping'), ...labelsOfQuorl(db, quorlID, 'ppm')]
  const usedIDs = labels.flatMap(row => checklistsOf(labelRecord(row)))
  const ownChecklists = db.all<{ ID: number }>(
    'SELECT ID FROM checklists WHERE createrID = ? AND ID IN (SELECT value FROM json_each(?))',
    userID,
    JSON.stringify(checklistIDs),
  )
  const allowedIDs = new Set([...usedIDs, ...ownChecklists.map(({ ID }) => ID)])
  if (!checklistIDs.every(ID => allowedIDs.has(ID))) throw new HttpError(409, 'This no longer exists.')
}

/**
 * Returns the reservation system whose value a label represents. Null for other labels, and for some that don't say
 * which system they come from.
 */
function readPmsCustomer(db: Database, quorlID: number, { createrType, createrID }: LabelSaveRequest): number | null {
  const customerID = createrType === 'apiCustomer' ? Number(createrID ?? 0) : 0
  if (!customerID) return null
  const customer = db.get('SELECT 1 FROM apiCustomers WHERE ID = ? AND quorlID = ?', customerID, quorlID)
  if (!customer) throw new HttpError(409, 'This no longer exists.')
  return customerID
}

/** Validates the label in a request, and returns its columns. */
function readColumns(request: FastifyRequest<{ Body: LabelSaveRequest }>, quorlID: number, flavour: Flavour): Columns {
  const { server, body } = request
  const { db } = server
  const customerID = readPmsCustomer(db, quorlID, body)
  if (body.role === 'interval' && cleansNever(body.options ?? {})) {
    throw new HttpError(409, 'Please keep at least one weekday for cleaning.')
  }
  const activeRoutines = readRoutines(db, quorlID, flavour, body.activeRoutines)
  const roomTypes = readRoomTypes(db, quorlID, flavour, body.activeSettingGroups)
  const checklistID = Number(body.checklistID ?? 0)
  requireChecklists(db, quorlID, sessionOf(request).userID, checklistsOf({ checklistID, activeRoutines }))

  const knownOptions = Object.entries(body.options ?? {}).filter(([option]) => option in options)
  return {
    name: body.name,
    color: body.color,
    role: body.role ?? null,
    createrType: body.createrType === 'apiCustomer' ? body.createrType : null,
    createrID: customerID,
    priority: body.priority ?? null,
    defaultCredits: body.defaultCredits ?? 0,
    checklistID: checklistID || null,
    activeRoutines: JSON.stringify(activeRoutines),
    roomTypes,
    options: JSON.stringify(Object.fromEntries(knownOptions)),
  }
}

function saveLabel(request: FastifyRequest<{ Body: LabelSaveRequest }>): LabelSaveAnswer {
  const { db } = request.server
  const { ID, version, basicSettingsType } = request.body
  const flavour = basicSettingsType ?? 'housekeeping'
  const quorlID = requireRight(request, request.body.quorlID, flavour, 'administrate')
  return db.transaction(() => {
    const columns = readColumns(request, quorlID, flavour)
    const previous = ID ? findLabel(db, quorlID, ID) : undefined
    if (ID && previous?.flavour !== flavour) throw new HttpError(409, 'This no longer exists.')

    let savedID: number
    if (previous) {
      recordEdit(request, labelRef(previous), version)
      db.update('workLabels', previous.ID, columns)
      savedID = previous.ID
    } else {
      savedID = db.insert('workLabels', { quorlID, flavour, activationStatus: 'activated', ...columns })
    }
    invalidatePlanningRules(db, quorlID)
    return { success: true, label: labelWithChecklists(db, findLabel(db, quorlID, savedID)!) }
  })
}

/** Deletes a label. Also succeeds if it is already deleted, since the app retries after a lost response. */
function deleteLabel(request: FastifyRequest<{ Body: { ID: Id; quorlID: Id } }>): Answer {
  const { db } = request.server
  const label = findLabel(db, request.body.quorlID, request.body.ID)
  const quorlID = requireRight(request, request.body.quorlID, label?.flavour ?? 'housekeeping', 'administrate')
  if (!label) return { success: true }
  db.transaction(() => {
    db.run('UPDATE pmsFields SET objID = NULL WHERE fieldID IS NOT NULL AND objID = ?', label.ID)
    db.run('DELETE FROM workLabels WHERE ID = ?', label.ID)
    invalidatePlanningRules(db, quorlID)
  })
  return { success: true }
}

interface ActivationRequest {
  ID: Id
  quorlID: Id
  status: 'activated' | 'deactivated'
}

function setActivationStatus(request: FastifyRequest<{ Body: ActivationRequest }>): Answer {
  const { db } = request.server
  const { ID, status } = request.body
  const label = findLabel(db, request.body.quorlID, ID)
  const quorlID = requireRight(request, request.body.quorlID, label?.flavour ?? 'housekeeping', 'administrate')
  if (!label) throw new HttpError(409, 'This no longer exists.')
  db.transaction(() => {
    db.update('workLabels', label.ID, { activationStatus: status })
    invalidatePlanningRules(db, quorlID)
  })
  return { success: true }
}

/** Routes for the labels of rooms and machines. Managers plan with them, and administrators edit them. */
export function labelRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/labels.json',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; basicSettingsType?: Flavour | null }>(
          { quorlID: idSchema },
          { basicSettingsType: flavourSchema },
        ),
      },
    },
    (request): LabelList => {
      const flavour = request.body.basicSettingsType ?? 'housekeeping'
      const quorlID = requireWorkAccess(request, request.body.quorlID, flavour, 'manage')
      return { success: true, labels: labelsOfQuorl(db, quorlID, flavour).map(row => labelWithChecklists(db, row)) }
    },
  )

  app.post('/housekeeping/labels/save', { schema: { body: labelSchema } }, saveLabel)

  app.post(
    '/housekeeping/labels/delete',
    { schema: { body: objectSchema<{ ID: Id; quorlID: Id }>({ ID: idSchema, quorlID: idSchema }) } },
    deleteLabel,
  )

  app.post(
    '/housekeeping/labels/setActivationStatus',
    {
      schema: {
        body: objectSchema<ActivationRequest>({
          ID: idSchema,
          quorlID: idSchema,
          status: { enum: ['activated', 'deactivated'] },
        }),
      },
    },
    setActivationStatus,
  )
}
