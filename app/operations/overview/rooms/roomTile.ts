import { readableTextColor, safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { initialsOf } from '@/ui/initials.ts'
import { housekeepingStatuses } from '@api/roomStates.ts'
import type { StatedWork } from '@api/operations/works/statusTexts.ts'
import { workStatuses, type WorkStatus } from '@api/operations/works/steps.ts'
import { etaToString, type OperationsConfig } from '../../qvFinishSetup.ts'
import type { OverviewRoomRow } from '../dayModel.ts'
import { isReady } from '../states/statusCounts.ts'

/**
 * Background of a room's tile. It highlights rooms where something can be done now; finished and waiting rooms have
 * none.
 */
type TileColor = 'unassigned' | 'open' | 'progress' | 'pickup' | 'clean' | 'ready' | 'quiet'

export interface RoomTile {
  name: string
  statusText: string
  tileColor: TileColor
  /** Arrival time of the next guest. */
  time?: string
  /** Whether the arrival time has passed and the room isn't ready. */
  isLate?: boolean
  /** Initials of the assignee. */
  who: string
  hasRepair: boolean
  /** The hotel's own colours. */
  style?: { background: string; color: string }
}

const colorKeys: Partial<Record<TileColor, string>> = {
  unassigned: 'unassigned',
  open: 'open',
  progress: 'in_progress',
  pickup: 'rework',
  clean: 'inspection_pending',
}

/** Statuses whose text on a tile leaves out the kind of work, to save space. */
const shortStatuses = new Set<WorkStatus>(['in_progress', 'paused', 'waiting'])

function tileColorOf({ state, frontendWork }: OverviewRoomRow, config: OperationsConfig): TileColor {
  const status = frontendWork?.workStatus
  if (state === 'outOfOrder' || state === 'outOfService') return 'quiet'
  if (state === 'unassigned') return 'unassigned'
  const needsNoInspection = !config.inspects || (status === 'done' && frontendWork?.isUninspected)
  if (state === 'cleanInspected' || (state === 'clean' && needsNoInspection)) return 'ready'
  if (status === 'in_progress' || status === 'paused') return 'progress'
  if (state === 'clean') return 'clean'
  if (state === 'pickup' || state === 'failed') return 'pickup'
  return status === 'waiting' || status === 'delay' ? 'quiet' : 'open'
}

type StatedWorkItem = Required<Pick<StatedWork, 'workStatus' | 'routineType' | 'flags'>> &
  Pick<StatedWork, 'isUninspected'>

function workStatusText(
  { workStatus, routineType, flags, isUninspected }: StatedWorkItem,
  config: OperationsConfig,
): string {
  if (workStatus === 'delay') return lang.t('DND', 'housekeeping')
  if (shortStatuses.has(workStatus)) return config.translateWorkStatusToText({ workStatus, routineType: 'general' })
  return config.translateWorkStatusToText({ workStatus, routineType, flags, isUninspected })
}

const commonStatuses = workStatuses.filter(status => status !== 'failed' && status !== 'inactive')

/** Returns the status texts that are common on tiles, so that the tiles can be made wide enough for them. */
export function commonStatusTexts(config: OperationsConfig): string[] {
  const texts = new Set(housekeepingStatuses.map(config.translateWorkUnitStatus))
  for (const workStatus of commonStatuses) {
    for (const routineType of ['housekeeping', 'inspection', 'general']) {
      texts.add(workStatusText({ workStatus, routineType, flags: [] }, config))
      // Additional tasks have their own texts.
      texts.add(workStatusText({ workStatus, routineType, flags: ['miniWork'] }, config))
    }
  }
  return [...texts]
}

function statusTextOf({ state, frontendWork: work, workUnit }: OverviewRoomRow, config: OperationsConfig): string {
  if (state === 'outOfOrder') return config.translateWorkUnitStatus('out_of_order')
  if (state === 'outOfService') return config.translateWorkUnitStatus('out_of_service')
  if (state === 'unassigned') return config.translateWorkStatusToText({ workStatus: 'unassigned' })
  if (!work || work.workStatus === 'inactive') return config.translateWorkUnitStatus(workUnit.housekeepingStatus)
  return workStatusText(work, config)
}

/** Returns what a room's tile shows. `minutes` is the current time in minutes after midnight, if the day is today. */
export function tileOf(row: OverviewRoomRow, config: OperationsConfig, minutes?: number): RoomTile {
  const { frontendWork, state, workName } = row
  const tileColor = tileColorOf(row, config)
  const eta = arrivalTimeOf(row)
  const isEtaOver = eta !== undefined && minutes !== undefined && eta <= minutes
  const showsAssignee = !isReady(state) && frontendWork?.userID
  return {
    name: workName,
    hasRepair: Boolean(row.openRepairs),
    statusText: statusTextOf(row, config),
    tileColor,
    time: eta === undefined ? undefined : etaToString(eta),
    isLate: isEtaOver && !isReady(state),
    who: showsAssignee ? initialsOf(people.fromName(frontendWork.userID)) : '',
    style: ownStyleOf(tileColor, config),
  }
}

/** Returns when the next guest arrives, in minutes after midnight. Undefined if the guest is already there. */
function arrivalTimeOf({ frontendWork, workUnit, state }: OverviewRoomRow): number | undefined {
  const hasArrived = isReady(state) && workUnit.frontOfficeStatus === 'occupied'
  if (hasArrived) return undefined
  // A room that is ready for its next guest may have no work that contains the arrival time.
  return frontendWork ? frontendWork.eta : workUnit.eta
}

/** Returns the hotel's own colours for a tile, if it has changed them. */
function ownStyleOf(tileColor: TileColor, config: OperationsConfig): RoomTile['style'] {
  const colorKey = colorKeys[tileColor]
  const ownColor = colorKey && safeColor(config.ownColors[colorKey])
  return ownColor ? { background: ownColor, color: readableTextColor(ownColor) } : undefined
}
