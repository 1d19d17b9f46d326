import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import { uploads } from '@/entries/uploads/uploads.ts'
import { taskOffers } from '@/tasks/taskOffers.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { WorkDetails } from '@api/works/records.ts'
import type { Flavour } from '@api/works/rooms.ts'
import { placeOfUnit, unitName } from '../workTexts.ts'

/** What can be reported from a room, the most usual first. */
const reported = ['REPAIR', 'GUEST', 'TASK', 'WALK', 'INSPECTION']
export const reportOffers = (quorlID: Id) =>
  taskOffers(reported, quorlID).sort((a, b) => reported.indexOf(a.type) - reported.indexOf(b.type))

/** Leads to the form, which knows the place, and back to the room once it is saved. */
export async function createTm(type: string, work: WorkDetails, flavour: Flavour) {
  const { ID, quorlID, workUnit, attachementPoolID: poolId } = work
  const { fullPath } = router.currentRoute.value
  const intent = stavoraIntent.create<{ event?: TaskEvent }>(`create_${type.toLowerCase()}`, {
    quorlID,
    type,
    subject: { ...work, itemType: 'qvWorkGroup', basicSettingsType: flavour, title: unitName(workUnit) },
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
