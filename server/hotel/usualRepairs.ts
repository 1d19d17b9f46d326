import type { ParkingState } from '../../api/tasks/tasks.ts'

const repairParkingStates: Record<string, ParkingState> = {
  spareParts: { type: 'spareParts', label: 'Waiting for spare parts', requiresReason: true },
  guestInRoom: { type: 'guestInRoom', label: 'Guest in the room' },
  contractor: { type: 'contractor', label: 'Outside company comes' },
}

/** Why repairs wait, and that they are numbered: a part of what quorl.json tells. Repairs on hold name the keys. */
export const usualRepairs = {
  repairParkingStates,
  repairSettings: { numeration: 'continuous' },
  guestSettings: { numeration: 'none' },
}
