import { guestRequestTypes, repairType, taskCategories } from '@/core/house/trees.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { hasValue } from '@/core/text.ts'
import type { FollowUpKind, Quest, QuestResponse } from '@api/checklists.ts'
import type { Id } from '@api/common.ts'
import { isCheckpoint, metaOf } from '@api/quests.ts'
import type { ChecklistApi } from './checklistApi.ts'
import { asTags, locationOf } from './quests.ts'

/** The kind of entry that a negative answer asks for. */
export function followUpKind(quest: Quest): FollowUpKind | undefined {
  const { createEntry, createRepair } = metaOf(quest)
  return createEntry ?? (hasValue(createRepair) ? 'repair' : undefined)
}

const trees = { repair: repairType, guest: guestRequestTypes, task: taskCategories, handover: repairType }

type Place = Pick<IntentInfos, 'locationID' | 'locExtra' | 'locName'>

/** Unless something else was chosen, it is where the checkpoint above is, else where the checklist's entry is. */
function placeFor({ checklist, locationID, locExtra }: ChecklistApi, quest: Quest): Place {
  const { locationOption } = metaOf(quest)
  if (locationOption === 'none') return {}
  if (locationOption === 'custom') return { locationID: locationOf(quest)[0]?.ID }
  const above = checklist.quests.slice(0, checklist.quests.indexOf(quest)).findLast(isCheckpoint)
  const places = above ? locationOf(above) : []
  if (locationOption === 'task' || !places.length) return { locationID, ...(locExtra && { locExtra }) }
  const locName = places
    .filter(place => !place.ID)
    .map(({ name }) => name)
    .join(' ')
  return { locationID: places.findLast(place => place.ID)?.ID, ...(locName && { locName }) }
}

/** What the form of the new entry begins with. */
export function followUpInfos(api: ChecklistApi, quest: Quest, kind: FollowUpKind): IntentInfos {
  const { typeOption, type } = metaOf(quest)
  const [category] = typeOption === 'custom' ? asTags(type, trees[kind]) : []
  return {
    quorlID: api.subject.quorlID,
    type: kind.toUpperCase(),
    subject: api.origin ?? api.subject,
    categoryID: category?.ID,
    ...placeFor(api, quest),
    preventOpening: true,
  }
}

interface Saved {
  event?: { taskID: Id; dayID?: Id }
  handover?: { ID: Id }
}

/** Lets somebody report what she has found, and gives what the answer is linked with. Nothing when she didn't. */
export async function createFollowUp(api: ChecklistApi, quest: Quest): Promise<QuestResponse['meta']> {
  const kind = followUpKind(quest)
  if (!kind) return undefined
  const { fullPath } = router.currentRoute.value
  const intent = stavoraIntent.create<Saved>(`create_${kind}`, followUpInfos(api, quest, kind))
  if (!stavoraIntent.handle(intent)) return undefined
  const saved = await intent.promise.catch(() => undefined)
  if (!saved) return undefined
  // Back to the checklist, which isn't done yet.
  void appHistory.leaveFor(fullPath)
  if (saved.handover) return { itemType: kind, itemID: saved.handover.ID }
  return saved.event && { itemType: kind, itemID: saved.event.taskID, dayID: saved.event.dayID }
}
