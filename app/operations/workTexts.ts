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
export const unitName = ({ name, type, objID }: Pick<WorkUnit, 'name' | 'type' | 'objID'>): string =>
  name || (type === 'location' && roomLocations.find(objID)?.name) || ''

/**
 * Returns the location for an entry that is created from a work item: the room, or the asset's location with the
 * asset's name.
 */
export const unitLocation = ({
  name,
  type,
  objID,
  locationID,
}: WorkUnit): Pick<IntentInfos, 'locationID' | 'locExtra' | 'locName'> =>
  type === 'location' ? { locationID: objID, locName: name } : { locationID, locExtra: name }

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
export const toneOf = ({ workStatus, routineType }: Pick<WorkGroup, 'workStatus' | 'routineType'>): Tone =>
  workStatus === 'open' && routineType === 'inspection' ? 'done' : statusTones[workStatus]

/** Returns as text why a room is cleaned, and when its guest leaves. The next arrival is shown elsewhere in the row. */
export function casesText(
  {
    conditions,
    workStatus,
    previousWorkID,
    etd,
  }: Pick<WorkGroup, 'conditions' | 'workStatus' | 'previousWorkID' | 'etd'>,
  config?: Pick<OperationsConfig, 'translateSettingConditionToText'>,
): string {
  const shownConditions = conditions.length > 1 ? conditions.filter(one => one !== 'checkin') : conditions
  const waitsForGuest = workStatus === 'waiting' && !Number(previousWorkID)
  const until = waitsForGuest && etd !== undefined ? ` ${etaToString(etd)}` : ''
  return lang.list(
    shownConditions.map(
      one => `${config?.translateSettingConditionToText(one) ?? ''}${one === 'checkout' ? until : ''}`,
    ),
  )
}

/** Returns the original date of postponed maintenance as text. */
export const dueText = ({ dueSince }: Pick<WorkGroup, 'dueSince'>): string =>
  dueSince ? lang.t('Due: %date', 'tasks', { '%date': getDateText(getDateFromText(dueSince) || null) }) : ''

/** Returns the IDs of a work item's labels without duplicates. */
export const labelIDsOf = ({ works }: { works: Partial<Record<Condition, Pick<WorkEntry, 'workLabels'>>> }) => [
  ...new Set(Object.values(works).flatMap(({ workLabels }) => workLabels.map(({ labelID }) => labelID))),
]

/** Whether the front desk has left notes about the room or its guest. */
export const hasNotes = ({ works }: Pick<WorkGroup, 'works'>): boolean =>
  Object.values(works).some((entry: Pick<WorkEntry, 'condition' | 'fromUnitStatus'>) => {
    const { text, guestNotes } = entry.fromUnitStatus?.custom ?? {}
    return entry.condition !== 'checkout' && Boolean(text || guestNotes)
  })
