import { guestRequestTypes, repairType, taskCategories } from '@/core/house/trees.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { hasValue } from '@/core/text.ts'
import { escapeHtml } from '@/entries/conflicts/valueTexts.ts'
import type { FollowUpKind, Quest } from '@api/tasks/checklists.ts'
import { isCheckpoint, metaOf } from '@api/tasks/quests.ts'
import { placeOf } from './answerLog.ts'
import { keptFiles } from './keptFiles.ts'
import { roundOf } from './respond.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { asTags, locationOf } from '../quests.ts'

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
  }
}

/** A title has one line of 250 signs, and may begin with the place. */
const longestWords = 150

/** Leads to the form of what a problem asks for. Once that is saved, the checklist opens again, and its answer names it. */
export async function createFollowUp(api: ChecklistApi, quest: Quest) {
  const kind = followUpKind(quest)
  if (!kind) return
  const { fullPath: url } = router.currentRoute.value
  const asking = { url, question: { place: placeOf(api.apiBase, api.subject), questID: quest.ID! } }
  const { response, comment, attachements, attachementPoolID, keptFiles: kept = [] } = roundOf(api).answerOf(quest)
  // A number alone says nothing where its question doesn't stand.
  const words = [quest.response === 'number' ? '' : response, comment].filter(hasValue).join('. ')
  const title = words.split('\n', 1)[0]!.slice(0, longestWords)
  const found = {
    words: title,
    ...(title !== words && { text: escapeHtml(words) }),
    ...(attachements?.length && { photosIn: attachementPoolID! }),
    photos: (await Promise.all(kept.map(keptFiles.get))).filter(file => file !== undefined),
  }
  stavoraIntent.handle(stavoraIntent.create(`create_${kind}`, { ...followUpInfos(api, quest, kind), ...found, asking }))
}
