import type { ParkingState } from '../../api/tasks/tasks.ts'

const repairParkingStates: Record<string, ParkingState> = {
  spareParts: { type: 'spareParts', label: 'Waiting for spare parts', requiresReason: true },
  guestInRoom: { type: 'guestInRoom', label: 'Guest in the room' },
  contractor: { type: 'contractor', label: 'Outside company comes' },
}

/** Default options of repairs, which are part of quorl.json. Parked repairs store the keys of `repairParkingStates`. */
export const defaultRepairTypes = {
  repairParkingStates,
  repairSettings: { numeration: 'continuous' },
  guestSettings: { numeration: 'none' },
}
