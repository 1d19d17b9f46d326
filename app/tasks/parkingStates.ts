import { quorls } from '@/core/org/quorls.ts'
import { hasValue } from '@/core/text.ts'
import type { Badge } from '@/ui/badges.ts'
import type { Id } from '@api/common.ts'
import type { ParkingState, TaskEvent } from '@api/tasks/tasks.ts'

/** Returns the reasons for which a hotel puts repairs on hold. */
export function parkingStates(quorlID: Id): ParkingState[] {
  const states = (quorls.get()?.[quorlID]?.repairParkingStates ?? {}) as Record<string, ParkingState>
  return Object.entries(states).map(([key, state]) => ({ ...state, type: state.type ?? key }))
}

/** Returns why an entry is on hold, or undefined if it isn't. */
export const parkingStateOf = ({ quorlID, secondaryState }: Pick<TaskEvent, 'quorlID' | 'secondaryState'>) =>
  secondaryState ? parkingStates(quorlID).find(({ type }) => type === secondaryState) : undefined

/** Returns the reason why an entry is on hold as a badge, which is shown beside those of the status. */
export function parkingBadges(entry: Pick<TaskEvent, 'quorlID' | 'secondaryState'>): Badge[] {
  const parked = parkingStateOf(entry)
  return parked ? [{ text: parked.label, tone: 'soon' }] : []
}

/** Returns the reasons for putting an entry on hold that users can still select. */
export const selectableParkingStates = (quorlID: Id) =>
  parkingStates(quorlID).filter(({ disabled }) => !hasValue(disabled))
