import { quorls } from '@/core/house/quorls.ts'
import { hasValue } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { ParkingState, TaskEvent } from '@api/tasks.ts'

/** The reasons for which a quorl puts repairs on hold. They come by their keys. */
export function parkingStates(quorlID: Id): ParkingState[] {
  const states = (quorls.get()?.[quorlID]?.repairParkingStates ?? {}) as Record<string, ParkingState>
  return Object.entries(states).map(([key, state]) => ({ ...state, type: state.type ?? key }))
}

/** What an entry on hold waits for. */
export const parkingStateOf = ({ quorlID, secondaryState }: Pick<TaskEvent, 'quorlID' | 'secondaryState'>) =>
  secondaryState ? parkingStates(quorlID).find(({ type }) => type === secondaryState) : undefined

/** Those that can still be chosen. */
export const openParkingStates = (quorlID: Id) => parkingStates(quorlID).filter(({ disabled }) => !hasValue(disabled))
