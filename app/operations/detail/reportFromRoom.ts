import { router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { kindOf } from '@/tasks/taskKinds.ts'
import { intentType, taskOffers } from '@/tasks/taskOffers.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import { originOf, placeOfUnit } from '../workTexts.ts'

const usual = ['REPAIR', 'GUEST', 'TASK', 'WALK', 'INSPECTION']
const rank = ({ type }: { type: string }) => usual.indexOf(type) + 1 || usual.length + 1

/** What can be reported from a room, the most usual first. What the hotel's own tools are for follows, such as lost things. */
export const reportOffers = (quorlID: Id) =>
  taskOffers(undefined, quorlID)
    .filter(({ type }) => usual.includes(type) || kindOf(type, quorlID).tool)
    .sort((a, b) => rank(a) - rank(b))

/** Leads to the form, which knows the place, and back to the room once it is saved. */
export function createTm(type: string, work: WorkDetails) {
  const { ID, quorlID, workUnit, attachementPoolID: poolId } = work
  const { fullPath: url } = router.currentRoute.value
  const source = {
    path: 'housekeeping/attachement',
    subject: { ID, poolId },
    place: { type: 'workGroup', ID },
    role: `${type}/followUp`,
  }
  const place = placeOfUnit(workUnit)
  const infos = { quorlID, type, subject: originOf(work), ...place, asking: { url, source } }
  stavoraIntent.handle(stavoraIntent.create(intentType(type), infos))
}
