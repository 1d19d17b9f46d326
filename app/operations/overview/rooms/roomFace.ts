import { readableTextColor, safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { initialsOf } from '@/ui/initials.ts'
import { housekeepingStatuses } from '@api/roomStates.ts'
import type { StatedWork } from '@api/operations/works/statusTexts.ts'
import { workStatuses, type WorkStatus } from '@api/operations/works/steps.ts'
import { etaToString, type House } from '../../qvFinishSetup.ts'
import type { OverviewRoomRow } from '../dayModel.ts'
import { isReady } from '../states/statusCounts.ts'

/** The ground of a cell tells what somebody can do there now; what is finished or has to wait has none. */
type Ground = 'unassigned' | 'open' | 'progress' | 'pickup' | 'clean' | 'ready' | 'quiet'

export interface RoomFace {
  name: string
  word: string
  ground: Ground
  /** When the next guest comes. */
  time?: string
  /** She is due, and the room isn't ready. */
  isLate?: boolean
  /** Who has it. */
  who: string
  hasRepair: boolean
  /** The hotel's own colours. */
  style?: { background: string; color: string }
}

const colorKeys: Partial<Record<Ground, string>> = {
  unassigned: 'unassigned',
  open: 'open',
  progress: 'in_progress',
  pickup: 'rework',
  clean: 'inspection_pending',
}

/** Where there is little room, the kind of work isn't named. */
const shortened = new Set<WorkStatus>(['in_progress', 'paused', 'waiting'])

function groundOf({ state, frontendWork }: OverviewRoomRow, house: House): Ground {
  const status = frontendWork?.workStatus
  if (state === 'outOfOrder' || state === 'outOfService') return 'quiet'
  if (state === 'unassigned') return 'unassigned'
  const isLast = !house.inspects || (status === 'done' && frontendWork?.isUninspected)
  if (state === 'cleanInspected' || (state === 'clean' && isLast)) return 'ready'
  if (status === 'in_progress' || status === 'paused') return 'progress'
  if (state === 'clean') return 'clean'
  if (state === 'pickup' || state === 'failed') return 'pickup'
  return status === 'waiting' || status === 'delay' ? 'quiet' : 'open'
}

type Doing = Required<Pick<StatedWork, 'workStatus' | 'routineType' | 'flags'>> & Pick<StatedWork, 'isUninspected'>

function wordOfWork({ workStatus, routineType, flags, isUninspected }: Doing, house: House): string {
  if (workStatus === 'delay') return lang.t('DND', 'housekeeping')
  if (shortened.has(workStatus)) return house.translateWorkStatusToText({ workStatus, routineType: 'general' })
  return house.translateWorkStatusToText({ workStatus, routineType, flags, isUninspected })
}

const usual = workStatuses.filter(status => status !== 'failed' && status !== 'inactive')

/** What mostly stands below the names of rooms. */
export const wordsOf = (house: House): string[] => [
  ...new Set([
    ...housekeepingStatuses.map(house.translateWorkUnitStatus),
    ...usual.flatMap(workStatus =>
      ['housekeeping', 'inspection', 'general'].flatMap(routineType =>
        [[], ['miniWork' as const]].map(flags => wordOfWork({ workStatus, routineType, flags }, house)),
      ),
    ),
  ]),
]

function wordOf({ state, frontendWork: work, workUnit }: OverviewRoomRow, house: House): string {
  if (state === 'outOfOrder') return house.translateWorkUnitStatus('out_of_order')
  if (state === 'outOfService') return house.translateWorkUnitStatus('out_of_service')
  if (state === 'unassigned') return house.translateWorkStatusToText({ workStatus: 'unassigned' })
  if (!work || work.workStatus === 'inactive') return house.translateWorkUnitStatus(workUnit.housekeepingStatus)
  return wordOfWork(work, house)
}

/** How a room looks in a grid. `minutes` are those after midnight now, where the day is today. */
export function faceOf(row: OverviewRoomRow, house: House, minutes?: number): RoomFace {
  const { frontendWork: work, workUnit, state, workName } = row
  const ground = groundOf(row, house)
  const own = colorKeys[ground] && safeColor(house.ownColors[colorKeys[ground]])
  const hasCome = isReady(state) && workUnit.frontOfficeStatus === 'occupied'
  // A room that is ready for her may have no work that tells it.
  const eta = hasCome ? undefined : work ? work.eta : workUnit.eta
  return {
    name: workName,
    hasRepair: Boolean(row.openRepairs),
    word: wordOf(row, house),
    ground,
    ...(eta !== undefined && {
      time: etaToString(eta),
      isLate: minutes !== undefined && eta <= minutes && !isReady(state),
    }),
    who: work?.userID && !isReady(state) ? initialsOf(people.fromName(work.userID)) : '',
    ...(own && { style: { background: own, color: readableTextColor(own) } }),
  }
}
