import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { RoomTypeOfWork, SettingGroup } from '../../../api/operations/works/settings.ts'
import type { Database } from '../../core/data/database.ts'
import { labelRecord, labelsOfQuorl } from './labels.ts'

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

/** Returns the settings of each room type for each routine, in housekeeping, maintenance (`ppm`), or both. */
export function settingGroups(db: Database, quorlID: number, flavour?: Flavour): SettingGroup[] {
  const groups = db.all<SettingRow>(
    `SELECT settingGroups.*, name, assetTypeID, options, recipients FROM roomTypes JOIN settingGroups ON roomTypeID = roomTypes.ID
     WHERE quorlID = ? AND flavour = coalesce(?, flavour) ORDER BY settingGroups.ID`,
    quorlID,
    flavour ?? null,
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
    const applicable = labels.filter(
      label => !label.activeSettingGroups.length || label.activeSettingGroups.some(id => Number(id) === roomTypeID),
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
        labelSettings: applicable
          .filter(label => label.activeRoutines[routineID]?.[setting.settingCondition])
          .map(label => ({ labelID: label.ID, settingID: setting.ID })),
      })),
      ...(assetTypeID && { assetTypeID }),
      options: JSON.parse(options),
      recipients: recipientsOf(db, JSON.parse(recipients)),
    }
  })
}

/** Returns the users and groups with these keys ("u_12", "g_3"), in the format of recipient fields. */
const recipientsOf = (db: Database, keys: string[]): SettingGroup['recipients'] =>
  keys.flatMap(key => {
    const [kind, ID] = key.split('_')
    const table = kind === 'g' ? 'groups' : 'users'
    const target = db.get<{ ID: number; name: string }>(`SELECT ID, name FROM ${table} WHERE ID = ?`, Number(ID))
    return target ? [{ ...target, ...(kind === 'g' && { meta: {} }) }] : []
  })

/** Returns the hotel's room types by ID, in the format in which works contain them. */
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
