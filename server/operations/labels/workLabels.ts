import { hasValue, type Id } from '../../../api/common.ts'
import type { HousekeepingLabel, LabelAssignments } from '../../../api/operations/works/labels.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { labelRecord, labelsOfQuorl } from './labels.ts'
import { todayIn } from '../works/days.ts'
import { resolveWorkRequests } from '../works/assignWork.ts'
import { workRightsOn } from '../works/openWork.ts'
import { updateCreditsAndPriority } from './updateCreditsAndPriority.ts'
import { entriesOf, labelsOf, type EntryRow } from '../works/records.ts'
import type { WorkRow } from '../works/rows.ts'
import { notifyRush } from '../works/notify.ts'

const isAmong = (IDs: Id[] = [], ID: number) => IDs.some(id => Number(id) === ID)

/** Whether a label applies to this work under this condition. */
function labelApplies(label: HousekeepingLabel, { routineID, roomTypeID }: WorkRow, condition: Condition): boolean {
  const isHere = !label.activeSettingGroups.length || isAmong(label.activeSettingGroups, roomTypeID)
  return label.activationStatus === 'activated' && isHere && Boolean(label.activeRoutines[routineID]?.[condition])
}

const isInGroup = (db: Database, userID: number, groups: Id[] = []) =>
  Boolean(
    db.get(
      'SELECT 1 FROM groupMembers WHERE userID = ? AND groupID IN (SELECT value FROM json_each(?))',
      userID,
      JSON.stringify(groups.map(Number)),
    ),
  )

/** Returns the labels that this user can switch on or off for a work. */
function switchableLabelsOf(db: Database, work: WorkRow, userID: number) {
  const entries = entriesOf(db, [work.ID])
  const activeLabelIDs = new Set(labelsOf(db, entries).map(({ labelID }) => labelID))
  const { manage } = workRightsOn(db, work, userID)
  const labels = labelsOfQuorl(db, work.quorlID, work.flavour).map(labelRecord)
  const appliesToWork = (label: HousekeepingLabel) =>
    entries.some(({ condition }) => labelApplies(label, work, condition))
  const canSwitch = (allowed: unknown, groups?: Id[]) => hasValue(allowed) && (manage || isInGroup(db, userID, groups))
  return {
    activateableLabels: labels.filter(
      label =>
        !activeLabelIDs.has(Number(label.ID)) &&
        appliesToWork(label) &&
        canSwitch(label.options.allowActivationForWorkUnit, label.options.allowedGroupsToActivate),
    ),
    // An active label can be removed, even if it no longer applies.
    deactivateableLabels: labels.filter(
      ({ ID, options }) =>
        activeLabelIDs.has(Number(ID)) &&
        canSwitch(options.allowDeactivationForWorkUnit, options.allowedGroupsToDeactivate),
    ),
  }
}

/**
 * Sets the labels of a work's entries, as far as this user may switch them. `before` are the labels that the user saw:
 * what others have switched since then stays. Call this inside a transaction.
 */
export function writeLabels(db: Database, work: WorkRow, requested: LabelAssignments, userID: number) {
  const entries = entriesOf(db, [work.ID])
  const { manage } = workRightsOn(db, work, userID)
  const { activateableLabels, deactivateableLabels } = switchableLabelsOf(db, work, userID)
  const require = (labelID: number, switchable: HousekeepingLabel[]) => {
    if (!manage && !switchable.some(({ ID }) => ID === labelID)) {
      throw new HttpError(403, 'You are not allowed to do this.')
    }
  }
  const labels = new Map(labelsOfQuorl(db, work.quorlID, work.flavour).map(row => [row.ID, labelRecord(row)]))
  const rushLabels = new Set<string>()
  for (const entry of entries) {
    const { workLabels, before } = requested[entry.ID] ?? {}
    if (!workLabels) continue
    const IDs = workLabels.map(Number)
    const activeLabelIDs = labelsOf(db, [entry]).map(({ labelID }) => labelID)
    for (const labelID of activeLabelIDs.filter(one => !IDs.includes(one) && (!before || isAmong(before, one)))) {
      require(labelID, deactivateableLabels)
      db.run("UPDATE labelsOfEntries SET choice = 'off' WHERE entryID = ? AND labelID = ?", entry.ID, labelID)
    }
    for (const labelID of IDs.filter(one => !activeLabelIDs.includes(one) && !isAmong(before, one))) {
      const label = labels.get(labelID)
      if (!label || !labelApplies(label, work, entry.condition)) continue
      require(labelID, activateableLabels)
      switchOn(db, work, entry, label)
      if (label.role === 'rush') rushLabels.add(label.name)
    }
  }
  const isRush = labelsOf(db, entries).some(({ labelID }) => labels.get(labelID)?.role === 'rush')
  if (!isRush) resolveWorkRequests(db, "entryID = ? AND action = 'rush'", work.ID)
  // Only notify users of today's work, because they assume that each notification is about today.
  if (work.day === todayIn(db, work.quorlID)) notifyRush(db, work, [...rushLabels], { userID })
  updateCreditsAndPriority(db, [work.ID])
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

export const switchableLabels = { fits: labelApplies, of: switchableLabelsOf }
