import { guestRequestTypes, repairType, taskCategories } from '@/core/org/trees.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { hasValue } from '@/core/text.ts'
import { escapeHtml } from '@/entries/conflicts/valueTexts.ts'
import type { FollowUpKind, Quest } from '@api/tasks/checklists.ts'
import { isCheckpoint, metaOf } from '@api/tasks/quests.ts'
import { checklistKey } from './localAnswers.ts'
import { answerFiles } from './answerFiles.ts'
import { answeredChecklist } from './respond.ts'
import type { ChecklistApi } from '../checklistApi.ts'
import { asTags, locationOf } from '../quests.ts'

/** Returns the kind of entry, such as a repair, that the user is asked to create after a negative answer. */
export function followUpKind(quest: Quest): FollowUpKind | undefined {
  const { createEntry, createRepair } = metaOf(quest)
  return createEntry ?? (hasValue(createRepair) ? 'repair' : undefined)
}

const trees = { repair: repairType, guest: guestRequestTypes, task: taskCategories, handover: repairType }

type FollowUpLocation = Pick<IntentInfos, 'locationID' | 'locExtra' | 'locName'>

/**
 * Returns the location of a follow-up entry. By default, that is the location of the checkpoint above the item, or else
 * that of the checklist's entry.
 */
function locationFor({ checklist, locationID, locExtra }: ChecklistApi, quest: Quest): FollowUpLocation {
  const { locationOption } = metaOf(quest)
  if (locationOption === 'none') return {}
  if (locationOption === 'custom') return { locationID: locationOf(quest)[0]?.ID }

  const checkpoint = checklist.quests.slice(0, checklist.quests.indexOf(quest)).findLast(isCheckpoint)
  const checkpointLocations = checkpoint ? locationOf(checkpoint) : []
  if (locationOption === 'task' || !checkpointLocations.length) {
    return locExtra ? { locationID, locExtra } : { locationID }
  }

  // Free text has no ID.
  const lastNode = checkpointLocations.findLast(({ ID }) => ID)
  const freeTexts = checkpointLocations.filter(({ ID }) => !ID).map(({ name }) => name)
  const locName = freeTexts.join(' ')
  return locName ? { locationID: lastNode?.ID, locName } : { locationID: lastNode?.ID }
}

/** Returns the initial values for the form of a follow-up entry. */
export function followUpInfos(api: ChecklistApi, quest: Quest, kind: FollowUpKind): IntentInfos {
  const { typeOption, type } = metaOf(quest)
  const [category] = typeOption === 'custom' ? asTags(type, trees[kind]) : []
  return {
    quorlID: api.subject.quorlID,
    type: kind.toUpperCase(),
    subject: api.origin ?? api.subject,
    categoryID: category?.ID,
    ...locationFor(api, quest),
  }
}

/** Maximum length of the generated title. Titles can have 250 characters, but may also contain the location. */
const maxTitleLength = 150

/**
 * Opens the form of the follow-up entry for a problem. After saving, the checklist opens again, and the answer links to
 * the new entry.
 */
export async function createFollowUp(api: ChecklistApi, quest: Quest) {
  const kind = followUpKind(quest)
  if (!kind) return
  const { fullPath: url } = router.currentRoute.value
  const asking = { url, question: { place: checklistKey(api.apiBase, api.subject), questID: quest.ID! } }
  const {
    response,
    comment,
    attachements,
    attachementPoolID,
    pendingFiles = [],
  } = answeredChecklist(api).answerOf(quest)

  // Leave out a number: it means nothing without its question.
  const answerText = quest.response === 'number' ? '' : response
  const text = [answerText, comment].filter(hasValue).join('. ')
  const title = text.split('\n', 1)[0]!.slice(0, maxTitleLength)
  const photos = await Promise.all(pendingFiles.map(answerFiles.get))
  const values: Partial<IntentInfos> = { words: title, photos: photos.filter(file => file !== undefined) }
  // The title may contain only the beginning.
  if (title !== text) values.text = escapeHtml(text)
  if (attachements?.length) values.photosIn = attachementPoolID!

  const infos = { ...followUpInfos(api, quest, kind), ...values, asking }
  stavoraIntent.handle(stavoraIntent.create(`create_${kind}`, infos))
}
