import { roomLocations } from '@/core/org/trees.ts'
import type { IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { getDateFromText, getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Tone } from '@/ui/badges.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { WorkDetails, WorkEntry, WorkGroup } from '@api/operations/works/records.ts'
import type { Condition, WorkUnit } from '@api/operations/works/rooms.ts'
import type { WorkStatus } from '@api/operations/works/steps.ts'
import { etaToString, type OperationsConfig } from './qvFinishSetup.ts'

/** Whether a notification is about work in a room or on an asset. */
export const isWork = ({ itemType }: ItemRef): boolean => itemType === 'qvWorkGroup'

/** Reference to a work item, for entries that are created from it. */
export const workRef = ({ ID, workUnit }: Pick<WorkDetails, 'ID' | 'workUnit'>) => ({
  itemType: 'qvWorkGroup',
  ID,
  title: unitName(workUnit),
})

/** Identifies the steps of a work item in the offline queue. */
export const workKey = (workID: Id) => `work ${workID}`

/** Name of the room, or else of its location. */
export function unitName({ name, type, objID }: Pick<WorkUnit, 'name' | 'type' | 'objID'>): string {
  if (name) return name
  return (type === 'location' && roomLocations.find(objID)?.name) || ''
}

/**
 * Returns the location for an entry that is created from a work item: the room, or the asset's location with the
 * asset's name.
 */
export function unitLocation(unit: WorkUnit): Pick<IntentInfos, 'locationID' | 'locExtra' | 'locName'> {
  const { name, type, objID, locationID } = unit
  return type === 'location' ? { locationID: objID, locName: name } : { locationID, locExtra: name }
}

const statusTones: Record<WorkStatus, Tone> = {
  open: 'open',
  waiting: 'open',
  in_progress: 'progress',
  paused: 'progress',
  inspection_pending: 'done',
  done: 'done',
  rework: 'late',
  failed: 'late',
  delay: 'soon',
  unassigned: 'soon',
  inactive: 'open',
}

/**
 * Returns the colour for the status of a work item. A room that waits for its inspection is clean, so it counts as
 * done.
 */
export function toneOf({ workStatus, routineType }: Pick<WorkGroup, 'workStatus' | 'routineType'>): Tone {
  const waitsForInspection = workStatus === 'open' && routineType === 'inspection'
  return waitsForInspection ? 'done' : statusTones[workStatus]
}

/** Returns as text why a room is cleaned, and when its guest leaves. The next arrival is shown elsewhere in the row. */
export function casesText(
  work: Pick<WorkGroup, 'conditions' | 'workStatus' | 'previousWorkID' | 'etd'>,
  config?: Pick<OperationsConfig, 'translateSettingConditionToText'>,
): string {
  const { conditions, workStatus, previousWorkID, etd } = work
  const shownConditions = conditions.length > 1 ? conditions.filter(condition => condition !== 'checkin') : conditions
  // Work with a previous one waits for that, not for the guest.
  const waitsForGuest = workStatus === 'waiting' && !Number(previousWorkID)
  const texts = shownConditions.map(condition => {
    const text = config?.translateSettingConditionToText(condition) ?? ''
    const showsTime = condition === 'checkout' && waitsForGuest && etd !== undefined
    return showsTime ? `${text} ${etaToString(etd)}` : text
  })
  return lang.list(texts)
}

/** Returns the original date of postponed maintenance as text. */
export function dueText({ dueSince }: Pick<WorkGroup, 'dueSince'>): string {
  if (!dueSince) return ''
  const date = getDateText(getDateFromText(dueSince) || null)
  return lang.t('Due: %date', 'tasks', { '%date': date })
}

/** Returns the IDs of a work item's labels without duplicates. */
export function labelIDsOf({ works }: { works: Partial<Record<Condition, Pick<WorkEntry, 'workLabels'>>> }): Id[] {
  const workLabels = Object.values(works).flatMap(entry => entry.workLabels)
  return [...new Set(workLabels.map(({ labelID }) => labelID))]
}

/** Whether the front desk has left notes about the room or its guest. */
export const hasNotes = ({ works }: Pick<WorkGroup, 'works'>): boolean =>
  Object.values(works).some((entry: Pick<WorkEntry, 'condition' | 'fromUnitStatus'>) => {
    // Leave out the notes about guests who depart.
    if (entry.condition === 'checkout') return false
    const { text, guestNotes } = entry.fromUnitStatus?.custom ?? {}
    return Boolean(text || guestNotes)
  })
