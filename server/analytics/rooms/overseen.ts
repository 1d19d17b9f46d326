import type { Id } from '../../../api/common.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Asker } from '../../core/house/access.ts'
import { requireOverview } from '../../operations/works/openWork.ts'
import { openFigures } from '../rights.ts'

/** The hotel, if its figures are open to this person, or if she sees its day as a whole. */
export function requireRooms(asker: Asker, ID: Id): { quorlID: number; flavours: Flavour[] } {
  const quorlID = Number(ID)
  const isOpen = openFigures(asker, [quorlID]).get(quorlID)?.has('housekeeping')
  return isOpen ? { quorlID, flavours: ['housekeeping'] } : requireOverview(asker, quorlID)
}
