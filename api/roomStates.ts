export const housekeepingStatuses = [
  'dirty',
  'pickup',
  'clean',
  'inspected',
  'out_of_service',
  'out_of_order',
  'qv_state_unknown',
] as const

export type HousekeepingStatus = (typeof housekeepingStatuses)[number]

export type FrontOfficeStatus = 'vacant' | 'occupied' | 'out_of_service' | 'out_of_order' | 'fo_state_unknown'

export interface RoomStates {
  housekeepingStatus: HousekeepingStatus
  frontOfficeStatus: FrontOfficeStatus
  /** Flags from the reservation system, separated by commas: "dnd", "occupied", "is_shared" ... */
  roomStatus: string
}

/** Returns the room statuses that users can set. Only some users inspect rooms. */
export const settableStatuses = (inspects: boolean): HousekeepingStatus[] =>
  inspects
    ? ['dirty', 'pickup', 'clean', 'inspected', 'out_of_service']
    : ['dirty', 'pickup', 'clean', 'out_of_service']

/** Returns why a room is closed tonight, or undefined if it isn't. */
export const closedReason = (unit: Partial<RoomStates>) =>
  (['out_of_service', 'out_of_order'] as const).find(
    state => unit.housekeepingStatus === state || unit.frontOfficeStatus === state,
  )
