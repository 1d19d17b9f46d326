import type { RoomStates } from '../../roomStates.ts'
import type { QuestAsset } from '../../tasks/checklists.ts'
import type { Id } from '../../common.ts'

/** Rooms are cleaned and machines maintained by the same means. Requests call it `basicSettingsType`. */
export type Flavour = 'housekeeping' | 'ppm'

/** Why something is to be done in a room: its guest leaves, stays or comes; or it is no guest room. */
export type Condition = 'checkin' | 'stay' | 'checkout' | 'commonArea'

/** A room, common area or asset where work is done. */
export interface WorkUnit extends RoomStates {
  ID: Id
  /** The room location or asset that it stands for. */
  objID: Id
  type: 'location' | 'asset'
  /** Its own name. Without one it is called as its location. */
  name: string
  roomType: 'room' | 'commonArea'
  /** 0 without one. */
  sectionID: Id
  activationStatus: 'activated' | 'deactivated'
  /** Where an asset stands, as maintenance tells it. */
  locationID?: Id
  /** How many repairs wait there, as the overview tells them. */
  openRepairs?: number
  /** When the next guest comes on that day, in minutes after midnight. */
  eta?: number
  /** Told of a machine on the screen of its work. */
  asset?: QuestAsset
}

export interface WorkSection {
  ID: Id
  name: string
}

/** A guest's stay as far as those who look after the room need to know it. */
export interface Reservation {
  ID: Id
  /** "DD.MM.YYYY" */
  arrival: string
  departure: string
  adults: number
  children: number
  babies: number
}

/** What a hotel's reservation system says of a room. */
export interface UnitNotes {
  custom: { text?: string; guestNotes?: string }
  notes: string[]
}
