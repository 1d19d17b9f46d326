import type { Answer, Id } from '../../api/common.ts'
import type { Flavour, WorkSection, WorkUnit } from '../../api/works/rooms.ts'
import type {
  DailyStepGroup,
  HousekeepingSettings,
  RoomTypeOfWork,
  Routine,
  SettingGroup,
  SetupState,
} from '../../api/works/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requireQuorl, sessionOf, type Asker } from '../core/access.ts'
import type { Database } from '../core/database.ts'
import { nameStale } from '../core/directory.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record, text } from '../core/schemas.ts'
import { labelRecord, labelsOfQuorl } from './labels.ts'
import { defaultColors, routineRecord, routinesOf, settingsOf } from './module.ts'
import { plansChanged } from './planning/planDay.ts'
import { unitRecord } from './records.ts'
import { reachIn, type Reach } from './rights.ts'
import type { UnitRow } from './rows.ts'

export const flavour = { enum: ['housekeeping', 'ppm', null] }

/** The quorl, if this person has anything to do with its works. */
export function requireWorks(asker: Asker, quorlID: Id, flavour: Flavour, may: keyof Reach = 'own'): number {
  const place = requireQuorl(asker, quorlID)
  if (!reachIn(asker.server.db, sessionOf(asker).userID, place, flavour)[may]) {
    throw new Refusal(403, 'You do not have the right to do this')
  }
  return place
}

/** The quorl, and what of its works this person sees as a whole: the cleaning, the maintenance, or both. */
export function requireOverview(asker: Asker, quorlID: Id): { quorlID: number; flavours: Flavour[] } {
  const place = requireQuorl(asker, quorlID)
  const { userID } = sessionOf(asker)
  const flavours = (['housekeeping', 'ppm'] as const).filter(one => reachIn(asker.server.db, userID, place, one).all)
  if (!flavours.length) throw new Refusal(403, 'You do not have the right to do this')
  return { quorlID: place, flavours }
}

/** To be called with every change of rooms, room types, labels and other rules. */
export function rulesChanged(db: Database, quorlID: number) {
  plansChanged(db, quorlID)
  nameStale(db, ['settingGroups'], [quorlID])
}

/** Routines that are planned together. */
function stepGroups(routines: Routine[]): DailyStepGroup[] {
  const active = routines.filter(({ enabled }) => enabled === '1')
  return [...Map.groupBy(active, ({ group }) => group)].map(([group, own]) => ({
    group,
    name: own.map(({ name }) => name).join(', '),
    steps: own.map(({ ID }) => ({ name: 'workAllocation', routineID: ID, group })),
    involvedRoutines: own.map(({ ID }) => ID),
    involvedRoutineTypes: own.map(({ type }) => type),
  }))
}

interface SettingRow {
  ID: number
  roomTypeID: number
  routineID: number
  isActive: 0 | 1
  name: string
  assetTypeID: number | null
  options: string
  recipients: string
}

function settingGroups(db: Database, quorlID: number): SettingGroup[] {
  const groups = db.all<SettingRow>(
    `SELECT settingGroups.*, name, assetTypeID, options, recipients FROM roomTypes JOIN settingGroups ON roomTypeID = roomTypes.ID
     WHERE quorlID = ? ORDER BY settingGroups.ID`,
    quorlID,
  )
  const settings = db.all<{ ID: number; settingGroupID: number; priority: number | null; settingCondition: 'stay' }>(
    `SELECT workSettings.ID, settingGroupID, priority, settingCondition
     FROM roomTypes JOIN settingGroups ON roomTypeID = roomTypes.ID JOIN workSettings ON settingGroupID = settingGroups.ID
     WHERE quorlID = ? ORDER BY workSettings.ID`,
    quorlID,
  )
  const units = db.all<{ roomTypeID: number; ID: number }>(
    'SELECT roomTypeID, unitID AS ID FROM roomTypes JOIN roomTypeUnits ON roomTypeID = roomTypes.ID WHERE quorlID = ?',
    quorlID,
  )
  const labels = [...labelsOfQuorl(db, quorlID, 'housekeeping'), ...labelsOfQuorl(db, quorlID, 'ppm')].map(labelRecord)
  const settingsOfGroup = Map.groupBy(settings, ({ settingGroupID }) => settingGroupID)
  const unitsOf = Map.groupBy(units, ({ roomTypeID }) => roomTypeID)

  return groups.map(group => {
    const { ID, roomTypeID, routineID, isActive, name, assetTypeID, options, recipients } = group
    const here = labels.filter(
      label => !label.activeSettingGroups.length || label.activeSettingGroups.some(one => Number(one) === roomTypeID),
    )
    return {
      ID,
      superSettingGroupID: roomTypeID,
      routineID,
      type: 'roomType',
      name,
      activationStatus: isActive ? 'activated' : 'deactivated',
      workUnits: (unitsOf.get(roomTypeID) ?? []).map(unit => ({ ID: unit.ID })),
      workSettings: (settingsOfGroup.get(ID) ?? []).map(setting => ({
        ID: setting.ID,
        name,
        priority: String(setting.priority ?? ''),
        settingCondition: setting.settingCondition,
        labelSettings: here
          .filter(label => label.activeRoutines[routineID]?.[setting.settingCondition])
          .map(label => ({ labelID: label.ID, settingID: setting.ID })),
      })),
      ...(assetTypeID && { assetTypeID }),
      options: JSON.parse(options),
      recipients: recipientsOf(db, JSON.parse(recipients)),
    }
  })
}

/** People and groups by their keys, as pickers know them. */
const recipientsOf = (db: Database, keys: string[]): SettingGroup['recipients'] =>
  keys.flatMap(key => {
    const [kind, ID] = key.split('_')
    const table = kind === 'g' ? 'groups' : 'users'
    const found = db.get<{ ID: number; name: string }>(`SELECT ID, name FROM ${table} WHERE ID = ?`, Number(ID))
    return found ? [{ ...found, ...(kind === 'g' && { meta: {} }) }] : []
  })

/** What a work tells of its room type, by the type's id. */
export const roomTypesOf = (db: Database, quorlID: number, flavour: Flavour) =>
  new Map(
    db
      .all<Pick<SettingRow, 'name' | 'options' | 'recipients'> & { ID: number }>(
        'SELECT ID, name, options, recipients FROM roomTypes WHERE quorlID = ? AND flavour = ?',
        quorlID,
        flavour,
      )
      .map(({ ID, name, options, recipients }): [number, RoomTypeOfWork] => [
        ID,
        {
          superSettingGroupID: ID,
          name,
          options: JSON.parse(options),
          recipients: recipientsOf(db, JSON.parse(recipients)),
        },
      ]),
  )

/** How rooms and machines are looked after in a quorl. */
export function setup(app: FastifyInstance) {
  const { db } = app
  type Asked = { Body: { quorlID: Id; day?: string; type?: Flavour | null } }

  app.post<Asked>(
    '/housekeeping/getSetupState.json',
    { schema: { body: record({ quorlID: id, type: flavour }, { day: text(10) }) } },
    (request): SetupState => {
      const { type } = request.body
      const flavour = type ?? 'housekeeping'
      const quorlID = requireWorks(request, request.body.quorlID, flavour)
      const settings = settingsOf(db, quorlID, flavour)
      const routines = routinesOf(db, quorlID, flavour).map(routineRecord)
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

  app.post<{ Body: { quorlID: Id; type: Flavour } }>(
    '/housekeeping/settings.json',
    { schema: { body: record({ quorlID: id, type: { enum: ['housekeeping', 'ppm'] } }) } },
    (request): Answer & { settings: HousekeepingSettings } => {
      const { type } = request.body
      return { success: true, settings: settingsOf(db, requireWorks(request, request.body.quorlID, type), type) }
    },
  )

  app.post<{ Body: { quorlID: Id; basicSettingsType?: Flavour } }>(
    '/housekeeping/routines.json',
    { schema: { body: record({ quorlID: id }, { basicSettingsType: flavour }) } },
    (request): Answer & { routines: Routine[] } => {
      const { basicSettingsType } = request.body
      const quorlID = requireWorks(request, request.body.quorlID, basicSettingsType ?? 'housekeeping')
      return { success: true, routines: routinesOf(db, quorlID, basicSettingsType).map(routineRecord) }
    },
  )

  const ofQuorl = { schema: { body: record({ quorlID: id }) } }
  /** Whoever works in one flavour knows the house. */
  function requireHouse(request: FastifyRequest<{ Body: { quorlID: Id } }>) {
    const quorlID = requireQuorl(request, request.body.quorlID)
    const { userID } = sessionOf(request)
    const isIn = (['housekeeping', 'ppm'] as const).some(flavour => reachIn(db, userID, quorlID, flavour).own)
    if (!isIn) throw new Refusal(403, 'You do not have the right to do this')
    return quorlID
  }

  app.post<{ Body: { quorlID: Id } }>(
    '/housekeeping/workSections.json',
    ofQuorl,
    (request): Answer & { workSections: WorkSection[] } => ({
      success: true,
      workSections: db.all('SELECT ID, name FROM workSections WHERE quorlID = ? ORDER BY ID', requireHouse(request)),
    }),
  )

  app.post<{ Body: { quorlID: Id } }>(
    '/housekeeping/workUnits.json',
    ofQuorl,
    (request): Answer & { workUnits: WorkUnit[] } => ({
      success: true,
      workUnits: db
        .all<UnitRow>('SELECT * FROM workUnits WHERE quorlID = ? ORDER BY ID', requireHouse(request))
        .map(unitRecord),
    }),
  )

  app.post<{ Body: { quorlID: Id } }>(
    '/housekeeping/settingGroup/getAll',
    ofQuorl,
    (request): Answer & { settingGroups: SettingGroup[] } => ({
      success: true,
      settingGroups: settingGroups(db, requireHouse(request)),
    }),
  )
}
