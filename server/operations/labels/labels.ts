import type { Id } from '../../../api/common.ts'
import type { ConditionSetting, HousekeepingLabel, LabelRole } from '../../../api/operations/works/labels.ts'
import type { Condition, Flavour } from '../../../api/operations/works/rooms.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import type { Database } from '../../core/data/database.ts'
import { editVersion } from '../../entries/editing/edits.ts'

export interface LabelRow {
  ID: number
  quorlID: number
  flavour: Flavour
  name: string
  color: string
  role: LabelRole | null
  activationStatus: HousekeepingLabel['activationStatus']
  createrType: string | null
  createrID: number | null
  priority: number | null
  defaultCredits: number
  checklistID: number | null
  activeRoutines: string
  roomTypes: string | null
  options: string
}

export const labelsOfQuorl = (db: Database, quorlID: number, flavour: Flavour) =>
  db.all<LabelRow>('SELECT * FROM workLabels WHERE quorlID = ? AND flavour = ? ORDER BY ID', quorlID, flavour)

export const labelRecord = (row: LabelRow): HousekeepingLabel => ({
  ID: row.ID,
  name: row.name,
  color: row.color,
  activationStatus: row.activationStatus,
  priority: row.priority,
  defaultCredits: row.defaultCredits,
  role: row.role ?? undefined,
  createrType: row.createrType ?? undefined,
  createrID: row.createrID ?? undefined,
  checklistID: row.checklistID ?? undefined,
  activeRoutines: JSON.parse(row.activeRoutines),
  activeSettingGroups: JSON.parse(row.roomTypes ?? '[]'),
  options: JSON.parse(row.options),
})

export const labelRef = ({ ID }: Pick<LabelRow, 'ID'>) => ({ kind: 'workLabel', ID })

/** Returns a label with its checklists, so that it can be edited. */
export function labelWithChecklists(db: Database, row: LabelRow): HousekeepingLabel {
  const checklistOf = (ID?: Id) => (Number(ID ?? 0) ? readChecklist(db, Number(ID)) : undefined)
  const label = labelRecord(row)
  const activeRoutines: HousekeepingLabel['activeRoutines'] = {}
  for (const [routineID, conditions] of Object.entries(label.activeRoutines)) {
    const settings: (typeof activeRoutines)[string] = {}
    for (const [condition, setting] of Object.entries(conditions) as [Condition, ConditionSetting][]) {
      settings[condition] = { ...setting, checklist: checklistOf(setting.checklistID) }
    }
    activeRoutines[routineID] = settings
  }
  return {
    ...label,
    checklist: checklistOf(label.checklistID),
    activeRoutines,
    version: editVersion(db, labelRef(row)),
  }
}
