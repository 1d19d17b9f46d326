import type { RoomStates } from '../../../api/roomStates.ts'
import type { Database } from '../../core/data/database.ts'

/** Tells how the rooms at these places are, as far as this person may know. */
type Look = (db: Database, userID: number, quorlIDs: number[], locationIDs: number[]) => Map<number, RoomStates>
let look: Look = () => new Map()

/** How rooms are is known further up in the house. */
export const lookAtRooms = (way: Look) => void (look = way)

export const roomsAt: Look = (...asked) => look(...asked)
