import type { ParkingState } from '../../api/tasks/tasks.ts'

const repairParkingStates: Record<string, ParkingState> = {
  spareParts: { type: 'spareParts', label: 'Waiting for spare parts', requiresReason: true },
  guestInRoom: { type: 'guestInRoom', label: 'Guest in the room' },
  contractor: { type: 'contractor', label: 'Outside company comes' },
}

/**
 * Default options for repairs, which the app gets with quorl.json. Repairs that are on hold store the keys of
 * `repairParkingStates`.
 */
export const defaultRepairTypes = {
  repairParkingStates,
  repairSettings: { numeration: 'continuous' },
  guestSettings: { numeration: 'none' },
}
