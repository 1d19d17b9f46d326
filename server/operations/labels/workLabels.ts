import { hasValue, type Id } from '../../../api/common.ts'
import type { HousekeepingLabel, WantedLabels } from '../../../api/operations/works/labels.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { labelRecord, labelsOfQuorl } from './labels.ts'
import { todayIn } from '../works/days.ts'
import { askNoLonger } from '../works/giveWork.ts'
import { rightsOn } from '../works/openWork.ts'
import { weigh } from './weigh.ts'
import { entriesOf, labelsOf, type EntryRow } from '../works/records.ts'
import type { WorkRow } from '../works/rows.ts'
import { tellOfRush } from '../works/tell.ts'

const isAmong = (IDs: Id[] = [], ID: number) => IDs.some(one => Number(one) === ID)

/** Whether a label has anything to say in this case. */
function fits(label: HousekeepingLabel, { routineID, roomTypeID }: WorkRow, condition: Condition): boolean {
  const isHere = !label.activeSettingGroups.length || isAmong(label.activeSettingGroups, roomTypeID)
  return label.activationStatus === 'activated' && isHere && Boolean(label.activeRoutines[routineID]?.[condition])
}

const isIn = (db: Database, userID: number, groups: Id[] = []) =>
  Boolean(
    db.get(
      'SELECT 1 FROM groupMembers WHERE userID = ? AND groupID IN (SELECT value FROM json_each(?))',
      userID,
      JSON.stringify(groups.map(Number)),
    ),
  )

/** The labels that this person may switch with a button of their own. */
function of(db: Database, work: WorkRow, userID: number) {
  const entries = entriesOf(db, [work.ID])
  const on = new Set(labelsOf(db, entries).map(({ labelID }) => labelID))
  const { manage } = rightsOn(db, work, userID)
  const labels = labelsOfQuorl(db, work.quorlID, work.flavour).map(labelRecord)
  const fitsHere = (label: HousekeepingLabel) => entries.some(({ condition }) => fits(label, work, condition))
  const may = (allowed: unknown, groups?: Id[]) => hasValue(allowed) && (manage || isIn(db, userID, groups))
  return {
    activateableLabels: labels.filter(
      label =>
        !on.has(Number(label.ID)) &&
        fitsHere(label) &&
        may(label.options.allowActivationForWorkUnit, label.options.allowedGroupsToActivate),
    ),
    // What is on can go, whatever has become of the label since.
    deactivateableLabels: labels.filter(
      ({ ID, options }) =>
        on.has(Number(ID)) && may(options.allowDeactivationForWorkUnit, options.allowedGroupsToDeactivate),
    ),
  }
}

/**
 * Gives each entry of a work exactly these labels, as far as this person may switch them. What others have switched since
 * she saw it stays. To be called in a transaction.
 */
export function writeLabels(db: Database, work: WorkRow, wanted: WantedLabels, userID: number) {
  const entries = entriesOf(db, [work.ID])
  const { manage } = rightsOn(db, work, userID)
  const { activateableLabels, deactivateableLabels } = of(db, work, userID)
  const require = (labelID: number, switchable: HousekeepingLabel[]) => {
    if (!manage && !switchable.some(({ ID }) => ID === labelID)) {
      throw new Refusal(403, 'You are not allowed to do this.')
    }
  }
  const labels = new Map(labelsOfQuorl(db, work.quorlID, work.flavour).map(row => [row.ID, labelRecord(row)]))
  const rush = new Set<string>()
  for (const entry of entries) {
    const { workLabels, before } = wanted[entry.ID] ?? {}
    if (!workLabels) continue
    const IDs = workLabels.map(Number)
    const on = labelsOf(db, [entry]).map(({ labelID }) => labelID)
    for (const labelID of on.filter(one => !IDs.includes(one) && (!before || isAmong(before, one)))) {
      require(labelID, deactivateableLabels)
      db.run("UPDATE labelsOfEntries SET choice = 'off' WHERE entryID = ? AND labelID = ?", entry.ID, labelID)
    }
    for (const labelID of IDs.filter(one => !on.includes(one) && !isAmong(before, one))) {
      const label = labels.get(labelID)
      if (!label || !fits(label, work, entry.condition)) continue
      require(labelID, activateableLabels)
      switchOn(db, work, entry, label)
      if (label.role === 'rush') rush.add(label.name)
    }
  }
  const isRush = labelsOf(db, entries).some(({ labelID }) => labels.get(labelID)?.role === 'rush')
  if (!isRush) askNoLonger(db, "entryID = ? AND action = 'rush'", work.ID)
  // What is heard of another day is read as if it were of today.
  if (work.day === todayIn(db, work.quorlID)) tellOfRush(db, work, [...rush], { userID })
  weigh(db, [work.ID])
}

function switchOn(db: Database, { routineID }: WorkRow, { ID, condition }: EntryRow, label: HousekeepingLabel) {
  const setting = label.activeRoutines[routineID]?.[condition]
  db.run(
    `INSERT INTO labelsOfEntries (entryID, labelID, checklistID, credits, choice) VALUES (?, ?, ?, ?, 'on')
     ON CONFLICT DO UPDATE SET choice = 'on'`,
    ID,
    Number(label.ID),
    Number(setting?.checklistID ?? 0) || Number(label.checklistID ?? 0) || null,
    setting?.credits ?? label.defaultCredits,
  )
}

export const switchableLabels = { fits, of }
