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

const includesID = (IDs: Id[] = [], ID: number) => IDs.some(candidate => Number(candidate) === ID)

/** Whether a label applies to this work under this condition. */
export function labelApplies(
  label: HousekeepingLabel,
  { routineID, roomTypeID }: WorkRow,
  condition: Condition,
): boolean {
  if (label.activationStatus !== 'activated') return false
  // Without room types, the label applies to all of them.
  const appliesToRoomType = !label.activeSettingGroups.length || includesID(label.activeSettingGroups, roomTypeID)
  return appliesToRoomType && Boolean(label.activeRoutines[routineID]?.[condition])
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
export function switchableLabelsOf(db: Database, work: WorkRow, userID: number) {
  const entries = entriesOf(db, [work.ID])
  const activeLabelIDs = new Set(labelsOf(db, entries).map(({ labelID }) => labelID))
  const { manage } = workRightsOn(db, work, userID)
  const canSwitch = (isAllowed: unknown, allowedGroups?: Id[]) =>
    hasValue(isAllowed) && (manage || isInGroup(db, userID, allowedGroups))

  const labels = labelsOfQuorl(db, work.quorlID, work.flavour).map(labelRecord)
  const activeLabels = labels.filter(({ ID }) => activeLabelIDs.has(Number(ID)))
  const inactiveLabels = labels.filter(({ ID }) => !activeLabelIDs.has(Number(ID)))
  return {
    activateableLabels: inactiveLabels.filter(label => {
      const { allowActivationForWorkUnit, allowedGroupsToActivate } = label.options
      const appliesToWork = entries.some(({ condition }) => labelApplies(label, work, condition))
      return appliesToWork && canSwitch(allowActivationForWorkUnit, allowedGroupsToActivate)
    }),
    // An active label can be removed, even if it no longer applies.
    deactivateableLabels: activeLabels.filter(({ options }) =>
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
  function requireSwitchable(labelID: number, switchableLabels: HousekeepingLabel[]) {
    if (manage || switchableLabels.some(({ ID }) => ID === labelID)) return
    throw new HttpError(403, 'You don’t have permission to do this.')
  }

  const labels = new Map(labelsOfQuorl(db, work.quorlID, work.flavour).map(row => [row.ID, labelRecord(row)]))
  const newRushLabels = new Set<string>()
  for (const entry of entries) {
    const { workLabels, before } = requested[entry.ID] ?? {}
    if (!workLabels) continue
    const requestedIDs = workLabels.map(Number)
    const activeIDs = labelsOf(db, [entry]).map(({ labelID }) => labelID)

    const removedIDs = activeIDs.filter(ID => !requestedIDs.includes(ID) && (!before || includesID(before, ID)))
    for (const labelID of removedIDs) {
      requireSwitchable(labelID, deactivateableLabels)
      db.run("UPDATE labelsOfEntries SET choice = 'off' WHERE entryID = ? AND labelID = ?", entry.ID, labelID)
    }

    const addedIDs = requestedIDs.filter(ID => !activeIDs.includes(ID) && !includesID(before, ID))
    for (const labelID of addedIDs) {
      const label = labels.get(labelID)
      if (!label || !labelApplies(label, work, entry.condition)) continue
      requireSwitchable(labelID, activateableLabels)
      switchOn(db, work, entry, label)
      if (label.role === 'rush') newRushLabels.add(label.name)
    }
  }

  const isRush = labelsOf(db, entries).some(({ labelID }) => labels.get(labelID)?.role === 'rush')
  if (!isRush) resolveWorkRequests(db, "entryID = ? AND action = 'rush'", work.ID)
  // Only notify users of today's work, because they assume that each notification is about today.
  if (work.day === todayIn(db, work.quorlID)) notifyRush(db, work, [...newRushLabels], { userID })
  updateCreditsAndPriority(db, [work.ID])
}

/** Adds a label to an entry. Its setting for this routine and condition overrides its default checklist and credits. */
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
