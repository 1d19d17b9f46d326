import type { HousekeepingLabel } from '../../../api/operations/works/labels.ts'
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
  const settingsByGroup = Map.groupBy(settings, ({ settingGroupID }) => settingGroupID)
  const unitsByRoomType = Map.groupBy(units, ({ roomTypeID }) => roomTypeID)

  return groups.map(({ ID, roomTypeID, routineID, isActive, name, assetTypeID, options, recipients }) => {
    const roomTypeLabels = labels.filter(label => appliesToRoomType(label, roomTypeID))
    const groupUnits = unitsByRoomType.get(roomTypeID) ?? []
    const groupSettings = settingsByGroup.get(ID) ?? []
    return {
      ID,
      superSettingGroupID: roomTypeID,
      routineID,
      type: 'roomType',
      name,
      activationStatus: isActive ? 'activated' : 'deactivated',
      workUnits: groupUnits.map(unit => ({ ID: unit.ID })),
      workSettings: groupSettings.map(setting => {
        const { ID: settingID, priority, settingCondition } = setting
        const activeLabels = roomTypeLabels.filter(label => label.activeRoutines[routineID]?.[settingCondition])
        return {
          ID: settingID,
          name,
          priority: String(priority ?? ''),
          settingCondition,
          labelSettings: activeLabels.map(label => ({ labelID: label.ID, settingID })),
        }
      }),
      assetTypeID: assetTypeID || undefined,
      options: JSON.parse(options),
      recipients: recipientsOf(db, JSON.parse(recipients)),
    }
  })
}

/** Whether a label applies to a room type. Without room types, it applies to all of them. */
const appliesToRoomType = ({ activeSettingGroups }: HousekeepingLabel, roomTypeID: number): boolean =>
  !activeSettingGroups.length || activeSettingGroups.some(ID => Number(ID) === roomTypeID)

/** Returns the users and groups with these keys ("u_12", "g_3"), in the format of recipient fields. */
function recipientsOf(db: Database, keys: string[]): SettingGroup['recipients'] {
  const recipients: SettingGroup['recipients'] = []
  for (const key of keys) {
    const [kind, ID] = key.split('_')
    const isGroup = kind === 'g'
    const recipient = db.get<{ ID: number; name: string }>(
      `SELECT ID, name FROM ${isGroup ? 'groups' : 'users'} WHERE ID = ?`,
      Number(ID),
    )
    if (!recipient) continue
    // Only groups have this field.
    recipients.push(isGroup ? { ...recipient, meta: {} } : recipient)
  }
  return recipients
}

/** Returns the hotel's room types by ID, in the format in which works contain them. */
export function roomTypesOf(db: Database, quorlID: number, flavour: Flavour): Map<number, RoomTypeOfWork> {
  const roomTypes = db.all<Pick<SettingRow, 'name' | 'options' | 'recipients'> & { ID: number }>(
    'SELECT ID, name, options, recipients FROM roomTypes WHERE quorlID = ? AND flavour = ?',
    quorlID,
    flavour,
  )
  const records = roomTypes.map(({ ID, name, options, recipients }): [number, RoomTypeOfWork] => [
    ID,
    {
      superSettingGroupID: ID,
      name,
      options: JSON.parse(options),
      recipients: recipientsOf(db, JSON.parse(recipients)),
    },
  ])
  return new Map(records)
}
