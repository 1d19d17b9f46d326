import type { RoomStates } from '../../../api/roomStates.ts'
import type { Database } from '../../core/data/database.ts'

/** Returns the states of the rooms at these locations, as far as the user may see them. */
type LoadRoomStates = (
  db: Database,
  userID: number,
  quorlIDs: number[],
  locationIDs: number[],
) => Map<number, RoomStates>
let loadRoomStates: LoadRoomStates = () => new Map()

/** Injects `loadRooms()`, since `tasks/` must not import from `operations/`. */
export const injectRoomStates = (load: LoadRoomStates) => void (loadRoomStates = load)

export const loadRooms: LoadRoomStates = (...args) => loadRoomStates(...args)
