import { ajax } from '@/core/requests/ajax.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type {
  Checklist,
  ChecklistSaveAnswer,
  ChecklistSaveRequest,
  ChecklistSubject,
  Quest,
  QuestMeta,
  QuestType,
} from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import { isCheckpoint, isFilled, metaOf } from '@api/tasks/quests.ts'
import { firstOptionError, optionErrorText, type OptionError } from '../types/optionErrors.ts'

/** Selectable increments of a number. The default is "1". */
export const possibleNumberSteps = ['0.001', '0.01', '0.1', '0.2', '0.5', '1', '10', '100']

/** Returns the kinds of items that can be added, the most common one for this type of entry first. */
export function getButtons(quorlID: Id, type: string): { questType: QuestType; text: string }[] {
  const buttons: { questType: QuestType; text: string }[] = [
    { questType: 'quest', text: lang.t('Subtask', 'checklist') },
    { questType: 'headline', text: lang.t('Subheading', 'checklist') },
    { questType: 'status', text: lang.t('Inspection', 'checklist') },
    { questType: 'checkpoint', text: lang.t('Checkpoint', 'checklist') },
  ]
  if (membership.hasProduct('assets', quorlID)) {
    buttons.push({ questType: 'measurement', text: lang.t('Measurement', 'checklist') })
  }

  const mostCommonTypes: Partial<Record<string, QuestType>> = { WALK: 'checkpoint', INSPECTION: 'status' }
  const mostCommon = mostCommonTypes[type] ?? 'quest'
  return [
    ...buttons.filter(({ questType }) => questType === mostCommon),
    ...buttons.filter(({ questType }) => questType !== mostCommon),
  ]
}

/** Returns an empty checklist. By default, the items of a walk have to be done in order. */
export const newChecklist = (type?: string): Checklist => ({ quests: [], fixedOrder: type === 'WALK' })

/** Returns the default settings of a checklist item. Call this again after its kind of answer has changed. */
export function initQuestMeta({ quests }: Checklist, quest: Quest): QuestMeta {
  const meta = metaOf(quest)
  if (quest.response === 'number') return { numberStep: '1', ...meta }
  if (quest.response === 'select') {
    const option = lang.t('Option', 'checklist')
    return { selectOptions: [`${option} A`, `${option} B`], ...meta }
  }
  if (isCheckpoint(quest)) return { nfcRequired: true, ...meta }
  if (quest.questType !== 'status') return meta
  // Inspections usually have the same buttons as the one before.
  const lastStatusOption = quests.map(item => metaOf(item).statusOption).findLast(Boolean)
  return { statusOption: lastStatusOption ?? 'y/n', ...meta }
}

/** Inserts a new item after another one, or at the end. `offset` is the number of items to skip after `after`. */
export function addQuest(checklist: Checklist, fields: Partial<Quest> = {}, after?: Quest, offset = 0): Quest {
  const { questType = 'quest', response = 'none' } = fields
  // Only subtasks have different kinds of answers.
  const responses: Partial<Record<QuestType, Quest['response']>> = { quest: response, measurement: 'number' }
  const quest: Quest = { quest: '', ...fields, questType, response: responses[questType] ?? 'none' }
  quest.meta = initQuestMeta(checklist, quest)

  const { quests } = checklist
  const index = after ? quests.indexOf(after) + offset + 1 : quests.length
  quests.splice(index, 0, quest)
  return quest
}

/** Adds an item at the end of a checkpoint's section. */
export function insertQuestAfterCheckpoint(checklist: Checklist, checkpoint: Quest, questType: QuestType): Quest {
  const questsBelow = checklist.quests.slice(checklist.quests.indexOf(checkpoint) + 1)
  const nextCheckpoint = questsBelow.findIndex(isCheckpoint)
  const sectionLength = nextCheckpoint < 0 ? questsBelow.length : nextCheckpoint
  return addQuest(checklist, { questType }, checkpoint, sectionLength)
}

export type ChecklistError = 'NO_TITLE' | 'NO_MODE' | 'NO_QUESTS' | OptionError | 'MIN_MAX_ERR'

/** Returns an error message if the minimum or maximum of a number is invalid. */
function limitError({ numberMin, numberMax }: QuestMeta): string | false {
  const min = parseStoredNumber(numberMin) ?? -Infinity
  const max = parseStoredNumber(numberMax) ?? Infinity
  if (Number.isNaN(min)) return lang.t('Min has to be a number!', 'checklist')
  if (Number.isNaN(max)) return lang.t('Max has to be a number!', 'checklist')
  if (min <= max) return false
  return lang.labelled(
    lang.t('Max', 'checklist'),
    lang.t('At least %number', 'checklist', { '%number': lang.number(min) }),
  )
}

/** Returns the errors that prevent saving the checklist, and an error message for each invalid item. */
export function validateChecklist({ title, mode, quests }: Checklist, needsTitle = false) {
  const wrong = new Map<Quest, string>()
  const errors = new Set<ChecklistError>()
  if (needsTitle && !title) errors.add('NO_TITLE')
  if (!mode) errors.add('NO_MODE')
  if (!quests.some(isFilled)) errors.add('NO_QUESTS')
  for (const quest of quests) {
    const meta = metaOf(quest)
    const optionError = quest.response === 'select' && firstOptionError(meta.selectOptions ?? [])
    if (optionError) {
      errors.add(optionError)
      wrong.set(quest, optionErrorText(optionError))
    }
    const boundsError = quest.response === 'number' && limitError(meta)
    if (boundsError) {
      errors.add('MIN_MAX_ERR')
      wrong.set(quest, boundsError)
    }
  }
  return { errors: [...errors], wrong }
}

export interface SaveOptions extends Pick<
  ChecklistSaveRequest,
  'transferResponses' | 'copyList' | 'allowEmptyQuests' | 'isDraft'
> {
  apiBase: string
  subject: ChecklistSubject
}

/** Saves a checklist. Returns it with its current IDs, so that saving the same form again adds nothing twice. */
export async function submitChecklist(
  checklist: Checklist,
  { apiBase, subject, ...options }: SaveOptions,
): Promise<Checklist> {
  const { quests } = checklist
  const { transferResponses = 0 } = options
  const request = { ...subject, ...checklist, ...options, transferResponses } as ChecklistSaveRequest
  const path = checklist.ID ? `${apiBase}/save/${checklist.ID}` : `${apiBase}/save`
  const answer = await ajax(path).change<ChecklistSaveAnswer>(request)

  const savedQuests = answer.checklist.quests
  // The server leaves out empty items. If there were none, the order is enough to match them.
  const hasAllQuests = savedQuests.length === quests.length
  function findSaved(quest: Quest, index: number): Quest | undefined {
    if (hasAllQuests) return savedQuests[index]
    if (!quest.ID) return undefined
    return savedQuests.find(({ formerQuestID }) => sameId(formerQuestID, quest.ID))
  }
  const questsWithNewIDs = quests.map((quest, index) => {
    const { ID, checklistID, formerQuestID } = findSaved(quest, index) ?? quest
    return { ...quest, ID, checklistID, formerQuestID }
  })
  return { ...checklist, ID: answer.checklist.ID, quests: questsWithNewIDs }
}
