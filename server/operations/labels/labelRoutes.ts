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

const checklistsOf = ({ checklistID, activeRoutines }: HousekeepingLabel): number[] =>
  [
    checklistID,
    ...Object.values(activeRoutines).flatMap(cases => Object.values(cases).map(setting => setting.checklistID)),
  ]
    .map(Number)
    .filter(Boolean)

/** Routes for the labels of rooms and machines. Managers plan with them, and administrators edit them. */
export function labelRoutes(app: FastifyInstance) {
  const { db } = app
  const labelOf = (quorlID: Id, ID: Id) =>
    db.get<LabelRow>('SELECT * FROM workLabels WHERE ID = ? AND quorlID = ?', Number(ID), Number(quorlID))

  /**
   * Returns the room types of these setting groups, or null for all. Throws if none is left, since null would be wrong
   * then.
   */
  function roomTypes(quorlID: number, type: Flavour, groups: 'all' | Id[]): string | null {
    if (groups === 'all') return null
    const roomTypeRows = db.all<{ ID: number }>(
      `SELECT DISTINCT roomTypes.ID FROM settingGroups JOIN roomTypes ON roomTypes.ID = roomTypeID
       WHERE quorlID = ? AND flavour = ? AND settingGroups.ID IN (SELECT value FROM json_each(?)) ORDER BY roomTypes.ID`,
      quorlID,
      type,
      JSON.stringify(groups.map(Number)),
    )
    if (!roomTypeRows.length) throw new HttpError(409, 'You have to activate this label for at least one room type!')
    return JSON.stringify(roomTypeRows.map(({ ID }) => ID))
  }

  function routines(quorlID: number, type: Flavour, requested: LabelSaveRequest['activeRoutines']) {
    const knownRoutines = db.all<{ ID: number }>(
      'SELECT ID FROM routines WHERE quorlID = ? AND flavour = ?',
      quorlID,
      type,
    )
    const selected = knownRoutines.flatMap(({ ID }) => {
      const cases = requested[ID]
      if (!cases) return []
      const settings = Object.entries(cases).map(([one, setting]) => [
        one,
        { credits: setting.credits ?? null, checklistID: Number(setting.checklistID ?? 0) },
      ])
      return [[ID, Object.fromEntries(settings)] as const]
    })
    if (!selected.length) throw new HttpError(409, 'You have to activate this label for at least one workflow!')
    return Object.fromEntries(selected)
  }

  /** Throws unless each checklist is used by one of the hotel's labels, or was created by this user. */
  function requireChecklists(request: FastifyRequest, quorlID: number, IDs: number[]) {
    const usedIDs = (['housekeeping', 'ppm'] as const)
      .flatMap(type => labelsOfQuorl(db, quorlID, type))
      .flatMap(row => checklistsOf(labelRecord(row)))
    const ownIDs = db
      .all<{ ID: number }>(
        'SELECT ID FROM checklists WHERE createrID = ? AND ID IN (SELECT value FROM json_each(?))',
        sessionOf(request).userID,
        JSON.stringify(IDs),
      )
      .map(({ ID }) => ID)
    if (IDs.some(ID => !usedIDs.includes(ID) && !ownIDs.includes(ID)))
      throw new HttpError(409, 'This no longer exists.')
  }

  function columnsOf(request: FastifyRequest<{ Body: LabelSaveRequest }>, quorlID: number, type: Flavour): Columns {
    const { name, color, role, priority, defaultCredits, createrType, createrID, checklistID, ...body } = request.body
    const isPms = createrType === 'apiCustomer'
    // Some labels don't say which reservation system they come from.
    const customerID = (isPms && Number(createrID ?? 0)) || null
    if (customerID && !db.get('SELECT 1 FROM apiCustomers WHERE ID = ? AND quorlID = ?', customerID, quorlID)) {
      throw new HttpError(409, 'This no longer exists.')
    }
    if (role === 'interval' && cleansNever(body.options ?? {})) {
      throw new HttpError(409, 'Please leave at least one weekday on which rooms are cleaned.')
    }
    const activeRoutines = routines(quorlID, type, body.activeRoutines)
    const knownOptions = Object.entries(body.options ?? {}).filter(([option]) => option in options)
    const columns = {
      name,
      color,
      role: role ?? null,
      createrType: isPms ? createrType : null,
      createrID: customerID,
      priority: priority ?? null,
      defaultCredits: defaultCredits ?? 0,
      checklistID: Number(checklistID ?? 0) || null,
      activeRoutines: JSON.stringify(activeRoutines),
      roomTypes: roomTypes(quorlID, type, body.activeSettingGroups),
      options: JSON.stringify(Object.fromEntries(knownOptions)),
    }
    const label = { checklistID: columns.checklistID ?? 0, activeRoutines } as HousekeepingLabel
    requireChecklists(request, quorlID, checklistsOf(label))
    return columns
  }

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
      const type = request.body.basicSettingsType ?? 'housekeeping'
      const quorlID = requireWorkAccess(request, request.body.quorlID, type, 'manage')
      return { success: true, labels: labelsOfQuorl(db, quorlID, type).map(row => labelWithChecklists(db, row)) }
    },
  )

  app.post('/housekeeping/labels/save', { schema: { body: labelSchema } }, (request): LabelSaveAnswer => {
    const { ID, version } = request.body
    const type = request.body.basicSettingsType ?? 'housekeeping'
    const quorlID = requireRight(request, request.body.quorlID, type, 'administrate')
    return db.transaction(() => {
      const columns = columnsOf(request, quorlID, type)
      const previous = ID ? labelOf(quorlID, ID) : undefined
      if (ID && previous?.flavour !== type) throw new HttpError(409, 'This no longer exists.')
      if (previous) recordEdit(request, labelRef(previous), version)
      if (previous) db.update('workLabels', previous.ID, columns)
      const savedID =
        previous?.ID ?? db.insert('workLabels', { quorlID, flavour: type, activationStatus: 'activated', ...columns })
      invalidatePlanningRules(db, quorlID)
      return { success: true, label: labelWithChecklists(db, labelOf(quorlID, savedID)!) }
    })
  })

  /** Deletes a label. Also succeeds if it is already deleted, since the app retries after a lost response. */
  app.post(
    '/housekeeping/labels/delete',
    { schema: { body: objectSchema<{ ID: Id; quorlID: Id }>({ ID: idSchema, quorlID: idSchema }) } },
    (request): Answer => {
      const { ID } = request.body
      const label = labelOf(request.body.quorlID, ID)
      const quorlID = requireRight(request, request.body.quorlID, label?.flavour ?? 'housekeeping', 'administrate')
      if (!label) return { success: true }
      db.transaction(() => {
        db.run('UPDATE pmsFields SET objID = NULL WHERE fieldID IS NOT NULL AND objID = ?', label.ID)
        db.run('DELETE FROM workLabels WHERE ID = ?', label.ID)
        invalidatePlanningRules(db, quorlID)
      })
      return { success: true }
    },
  )

  app.post(
    '/housekeeping/labels/setActivationStatus',
    {
      schema: {
        body: objectSchema<{ ID: Id; quorlID: Id; status: 'activated' | 'deactivated' }>({
          ID: idSchema,
          quorlID: idSchema,
          status: { enum: ['activated', 'deactivated'] },
        }),
      },
    },
    (request): Answer => {
      const { ID, status } = request.body
      const label = labelOf(request.body.quorlID, ID)
      const quorlID = requireRight(request, request.body.quorlID, label?.flavour ?? 'housekeeping', 'administrate')
      if (!label) throw new HttpError(409, 'This no longer exists.')
      db.transaction(() => {
        db.update('workLabels', label.ID, { activationStatus: status })
        invalidatePlanningRules(db, quorlID)
      })
      return { success: true }
    },
  )
}
