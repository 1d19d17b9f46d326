import { roomLocations } from '@/core/house/trees.ts'
import type { IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { getDateFromText, getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Tone } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { WorkDetails, WorkEntry, WorkGroup } from '@api/operations/works/records.ts'
import type { Condition, WorkUnit } from '@api/operations/works/rooms.ts'
import type { WorkStatus } from '@api/operations/works/steps.ts'
import { etaToString, type House } from './qvFinishSetup.ts'

/** Whether a notice is about the work in a room, or at a machine. */
export const isWork = ({ itemType }: ItemRef): boolean => itemType === 'qvWorkGroup'

/** How a work is named by what is reported from it. */
export const originOf = ({ ID, workUnit }: Pick<WorkDetails, 'ID' | 'workUnit'>) => ({
  itemType: 'qvWorkGroup',
  ID,
  title: unitName(workUnit),
})

/** Under this name the steps of a work wait for a connection. */
export const pageOfWork = (workID: Id) => `work ${workID}`

/** A room's own name, else that of its place. */
export const unitName = ({ name, type, objID }: Pick<WorkUnit, 'name' | 'type' | 'objID'>): string =>
  name || (type === 'location' && roomLocations.find(objID)?.name) || ''

/** Where what is found there is reported: a room, or the place of a machine with its name. */
export const placeOfUnit = ({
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

/** The colour of its words: what waits for an inspection is clean. */
export const toneOf = ({ workStatus, routineType }: Pick<WorkGroup, 'workStatus' | 'routineType'>): Tone =>
  workStatus === 'open' && routineType === 'inspection' ? 'done' : statusTones[workStatus]

/** Why a room is cleaned, and until when its guest is still there. When somebody comes stands apart in its row. */
export function casesText(
  {
    conditions,
    workStatus,
    previousWorkID,
    etd,
  }: Pick<WorkGroup, 'conditions' | 'workStatus' | 'previousWorkID' | 'etd'>,
  house?: Pick<House, 'translateSettingConditionToText'>,
): string {
  const told = conditions.length > 1 ? conditions.filter(one => one !== 'checkin') : conditions
  const waitsForGuest = workStatus === 'waiting' && !Number(previousWorkID)
  const until = waitsForGuest && etd !== undefined ? ` ${etaToString(etd)}` : ''
  return lang.list(
    told.map(one => `${house?.translateSettingConditionToText(one) ?? ''}${one === 'checkout' ? until : ''}`),
  )
}

/** When maintenance that has moved on since was due. */
export const dueText = ({ dueSince }: Pick<WorkGroup, 'dueSince'>): string =>
  dueSince ? lang.t('Due: %date', 'tasks', { '%date': getDateText(getDateFromText(dueSince) || null) }) : ''

/** The labels of a work, each once. */
export const labelIDsOf = ({ works }: { works: Partial<Record<Condition, Pick<WorkEntry, 'workLabels'>>> }) => [
  ...new Set(Object.values(works).flatMap(({ workLabels }) => workLabels.map(({ labelID }) => labelID))),
]

/** Whether the front desk has left word about the guest. */
export const hasInfos = ({ works }: Pick<WorkGroup, 'works'>): boolean =>
  Object.values(works).some((entry: Pick<WorkEntry, 'condition' | 'fromUnitStatus'>) => {
    const { text, guestNotes } = entry.fromUnitStatus?.custom ?? {}
    return entry.condition !== 'checkout' && Boolean(text || guestNotes)
  })
