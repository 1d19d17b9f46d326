import { router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { kindOf } from '@/tasks/taskKinds.ts'
import { intentType, taskOffers } from '@/tasks/taskOffers.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import { workRef, unitLocation } from '../workTexts.ts'

const commonTypes = ['REPAIR', 'GUEST', 'TASK', 'WALK', 'INSPECTION']
/** Position in the menu. The hotel's own tools come last. */
function rankOf(type: string): number {
  const index = commonTypes.indexOf(type)
  return index >= 0 ? index : commonTypes.length
}

/**
 * Returns the entries that can be created from a room: the most common kinds first, then the hotel's own tools, such as
 * lost property.
 */
export const reportOffers = (quorlID: Id) =>
  taskOffers(undefined, quorlID)
    .filter(({ type }) => commonTypes.includes(type) || kindOf(type, quorlID).tool)
    .sort((a, b) => rankOf(a.type) - rankOf(b.type))

/** Opens the form for a new entry with the room's location. After saving, the user returns to the room. */
export function createEntry(type: string, work: WorkDetails) {
  const { ID, quorlID, workUnit, attachementPoolID: poolId } = work
  // Links the new entry to the work.
  const source = {
    path: 'housekeeping/attachement',
    subject: { ID, poolId },
    place: { type: 'workGroup', ID },
    role: `${type}/followUp`,
  }
  const infos = {
    quorlID,
    type,
    subject: workRef(work),
    ...unitLocation(workUnit),
    asking: { url: router.currentRoute.value.fullPath, source },
  }
  stavoraIntent.handle(stavoraIntent.create(intentType(type), infos))
}
