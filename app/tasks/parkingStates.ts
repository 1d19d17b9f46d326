import { quorls } from '@/core/house/quorls.ts'
import { hasValue } from '@/core/text.ts'
import type { Mark } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'
import type { ParkingState, TaskEvent } from '@api/tasks/tasks.ts'

/** The reasons for which a quorl puts repairs on hold. They come by their keys. */
export function parkingStates(quorlID: Id): ParkingState[] {
  const states = (quorls.get()?.[quorlID]?.repairParkingStates ?? {}) as Record<string, ParkingState>
  return Object.entries(states).map(([key, state]) => ({ ...state, type: state.type ?? key }))
}

/** What an entry on hold waits for. */
export const parkingStateOf = ({ quorlID, secondaryState }: Pick<TaskEvent, 'quorlID' | 'secondaryState'>) =>
  secondaryState ? parkingStates(quorlID).find(({ type }) => type === secondaryState) : undefined

/** The same, beside the marks of its state. */
export function parkingMarks(entry: Pick<TaskEvent, 'quorlID' | 'secondaryState'>): Mark[] {
  const parked = parkingStateOf(entry)
  return parked ? [{ text: parked.label, tone: 'soon' }] : []
}

/** Those that can still be chosen. */
export const openParkingStates = (quorlID: Id) => parkingStates(quorlID).filter(({ disabled }) => !hasValue(disabled))
