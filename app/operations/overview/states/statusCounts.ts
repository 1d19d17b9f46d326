import { closedReason, type RoomStates } from '@api/roomStates.ts'
import type { WorkUnit } from '@api/operations/works/rooms.ts'
import { isFinished, type WorkStatus } from '@api/operations/works/steps.ts'

/** The progress of a room. Each room has exactly one state, by which it is counted, coloured and filtered. */
export type RoomState =
  'unassigned' | 'waiting' | 'dirty' | 'pickup' | 'failed' | 'clean' | 'cleanInspected' | 'outOfOrder' | 'outOfService'

type Guest = 'occupied' | 'vacant'
type StatusKey = Exclude<RoomState, 'outOfOrder' | 'outOfService'>

/** Number of rooms by state, with the keys that the server's statistics use. */
export type HousekeepingStatusCounts = Partial<
  Record<`${'' | `${Guest}_`}statusCount_${StatusKey}` | 'overallCount' | 'outOfOrder' | 'outOfService', number>
>

const isClosed = (state: RoomState) => state === 'outOfOrder' || state === 'outOfService'

export const isReady = (state: RoomState) => state === 'clean' || state === 'cleanInspected'
/** Whether something remains to be done in the room. */
export const needsWork = (state: RoomState) => !isReady(state) && !isClosed(state)

/** Returns the number of rooms in a state. `guest` counts only those that are occupied, or only vacant ones. */
export function countOf(counts: HousekeepingStatusCounts, state: RoomState, guest?: Guest): number {
  // Closed rooms aren't counted separately by guest.
  if (state === 'outOfOrder' || state === 'outOfService') return Number(counts[state] ?? 0)
  if (guest) return Number(counts[`${guest}_statusCount_${state}`] ?? 0)
  return Number(counts[`statusCount_${state}`] ?? 0)
}

export function countStates(rooms: Iterable<{ state: RoomState; workUnit?: Partial<RoomStates> }>) {
  const counts: Record<string, number> = { overallCount: 0 }
  const add = (name: string) => {
    counts[name] = (counts[name] ?? 0) + 1
  }
  for (const { state, workUnit } of rooms) {
    add('overallCount')
    if (isClosed(state)) {
      add(state)
      continue
    }
    add(`statusCount_${state}`)
    const guest = workUnit?.frontOfficeStatus
    if (guest === 'occupied' || guest === 'vacant') add(`${guest}_statusCount_${state}`)
  }
  return counts as HousekeepingStatusCounts
}

interface House {
  /** Whether rooms are inspected after cleaning. */
  inspects: boolean
  /** Whether work is assigned in advance. */
  assignsAhead: boolean
}

interface CountedWork {
  workStatus: WorkStatus
  routineType: string
  userID: unknown
  isUninspected?: true
}

const statesOfCleaning: Partial<Record<WorkStatus, RoomState>> = {
  unassigned: 'unassigned',
  done: 'cleanInspected',
  inspection_pending: 'clean',
  rework: 'pickup',
  failed: 'failed',
}
/** The state of the room for each status of its inspection. Inspections start with a clean room. */
const statesOfInspection: Partial<Record<WorkStatus, RoomState>> = {
  unassigned: 'unassigned',
  done: 'cleanInspected',
  open: 'clean',
  in_progress: 'clean',
  paused: 'clean',
  waiting: 'waiting',
  failed: 'failed',
}
const statesOfOtherWork: Partial<Record<WorkStatus, RoomState>> = {
  unassigned: 'unassigned',
  done: 'cleanInspected',
  waiting: 'waiting',
  failed: 'failed',
}

/** Returns the state of a room according to a work item in it. */
export function stateOfWork(work: CountedWork, { inspects, assignsAhead }: House): RoomState {
  const { workStatus, routineType, userID, isUninspected } = work
  const isUnassigned = !Number(userID)
  if (assignsAhead && isUnassigned && !isFinished(workStatus)) return 'unassigned'

  if (routineType === 'inspection') return statesOfInspection[workStatus] ?? 'dirty'
  if (routineType !== 'housekeeping') return statesOfOtherWork[workStatus] ?? 'dirty'
  const state = statesOfCleaning[workStatus] ?? 'dirty'
  const isInspected = inspects && !isUninspected
  return state === 'cleanInspected' && !isInspected ? 'clean' : state
}

/** Returns the state of a room without work. */
export function stateOfUnit(unit: Pick<WorkUnit, keyof RoomStates>, { inspects }: Pick<House, 'inspects'>): RoomState {
  const reasonForClosing = closedReason(unit)
  if (reasonForClosing) return reasonForClosing === 'out_of_order' ? 'outOfOrder' : 'outOfService'
  const { housekeepingStatus } = unit
  if (housekeepingStatus === 'inspected') return inspects ? 'cleanInspected' : 'clean'
  if (housekeepingStatus === 'clean' || housekeepingStatus === 'pickup') return housekeepingStatus
  return 'dirty'
}
