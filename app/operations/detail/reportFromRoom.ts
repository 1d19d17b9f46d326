import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { uploads } from '@/entries/uploads/uploads.ts'
import { kindOf } from '@/tasks/taskKinds.ts'
import { intentType, taskOffers } from '@/tasks/taskOffers.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { WorkDetails } from '@api/works/records.ts'
import { originOf, placeOfUnit } from '../workTexts.ts'

const usual = ['REPAIR', 'GUEST', 'TASK', 'WALK', 'INSPECTION']
const rank = ({ type }: { type: string }) => usual.indexOf(type) + 1 || usual.length + 1

/** What can be reported from a room, the most usual first. What the hotel's own tools are for follows, such as lost things. */
export const reportOffers = (quorlID: Id) =>
  taskOffers(undefined, quorlID)
    .filter(({ type }) => usual.includes(type) || kindOf(type, quorlID).tool)
    .sort((a, b) => rank(a) - rank(b))

/** Leads to the form, which knows the place, and back to the room once it is saved. */
export async function createTm(type: string, work: WorkDetails) {
  const { ID, quorlID, workUnit, attachementPoolID: poolId } = work
  const { fullPath } = router.currentRoute.value
  const intent = stavoraIntent.create<{ event?: TaskEvent }>(intentType(type), {
    quorlID,
    type,
    subject: originOf(work),
    ...placeOfUnit(workUnit),
    preventOpening: true,
  })
  if (!stavoraIntent.handle(intent)) return
  const saved = await intent.promise.catch(() => undefined)
  if (!saved?.event) return
  const { taskID, dayID, title } = saved.event
  await uploads
    .getApi('housekeeping/attachement', { ID, poolId })
    .addReference({ type, taskID, dayID, title }, `${type}/followUp`, {
      hidden: true,
      directlyAddTo: { type: 'workGroup', ID },
    })
    // The new entry is there, and leads back here.
    .catch(failure => console.warn('The follow-up is not named by its work.', failure))
  void appHistory.leaveFor(fullPath)
}
