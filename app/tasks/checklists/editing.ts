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

/** Selectable increments of a number. The default is "1". */
export const possibleNumberSteps = ['0.001', '0.01', '0.1', '0.2', '0.5', '1', '10', '100']

/** Returns the kinds of items that can be added, the most common one for this type of entry first. */
export function getButtons(quorlID: Id, type: string): { questType: QuestType; text: string }[] {
  const mostCommon: Partial<Record<string, QuestType>> = { WALK: 'checkpoint', INSPECTION: 'status' }
  const first = mostCommon[type] ?? 'quest'
  const texts: Partial<Record<QuestType, string>> = {
    quest: lang.t('Subtask', 'checklist'),
    headline: lang.t('Subheading', 'checklist'),
    status: lang.t('Inspection', 'checklist'),
    checkpoint: lang.t('Checkpoint', 'checklist'),
    ...(membership.hasProduct('assets', quorlID) && { measurement: lang.t('Measurement', 'checklist') }),
  }
  return (Object.entries(texts) as [QuestType, string][])
    .map(([questType, text]) => ({ questType, text }))
    .sort((a, b) => Number(b.questType === first) - Number(a.questType === first))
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
  const statusOption = quests.map(other => metaOf(other).statusOption).findLast(Boolean)
  return { statusOption: statusOption ?? 'y/n', ...meta }
}

/** Inserts a new item after another one, or at the end. */
export function addQuest(checklist: Checklist, fields: Partial<Quest> = {}, after?: Quest, offset = 0): Quest {
  const { questType = 'quest', response = 'none' } = fields
  const kinds: Partial<Record<QuestType, Quest['response']>> = { quest: response, measurement: 'number' }
  const quest: Quest = { quest: '', ...fields, questType, response: kinds[questType] ?? 'none' }
  quest.meta = initQuestMeta(checklist, quest)
  const { quests } = checklist
  quests.splice(after ? quests.indexOf(after) + offset + 1 : quests.length, 0, quest)
  return quest
}

/** Adds an item at the end of a checkpoint's section. */
export function insertQuestAfterCheckpoint(checklist: Checklist, checkpoint: Quest, questType: QuestType): Quest {
  const below = checklist.quests.slice(checklist.quests.indexOf(checkpoint) + 1)
  const end = below.findIndex(isCheckpoint)
  return addQuest(checklist, { questType }, checkpoint, end < 0 ? below.length : end)
}

export type ChecklistError = 'NO_TITLE' | 'NO_MODE' | 'NO_QUESTS' | 'DOUBLE_SELECT_ENTRY' | 'MIN_MAX_ERR'

/** Returns an error message if the minimum or maximum of a number is invalid. */
function limitError({ numberMin, numberMax }: QuestMeta): string | false {
  const [min = -Infinity, max = Infinity] = [parseStoredNumber(numberMin), parseStoredNumber(numberMax)]
  if (Number.isNaN(min)) return lang.t('Min has to be a number!', 'checklist')
  if (Number.isNaN(max)) return lang.t('Max has to be a number!', 'checklist')
  const least = lang.t('At least %number', 'checklist', { '%number': lang.number(min) })
  return min > max && lang.labelled(lang.t('Max', 'checklist'), least)
}

/** Returns the errors that prevent saving the checklist, and an error message for each invalid item. */
export function validateChecklist({ title, mode, quests }: Checklist, needsTitle = false) {
  const wrong = new Map<Quest, string>()
  const errors = new Set<ChecklistError>()
  if (needsTitle && !title) errors.add('NO_TITLE')
  if (!mode) errors.add('NO_MODE')
  if (!quests.some(isFilled)) errors.add('NO_QUESTS')
  for (const quest of quests) {
    const { selectOptions = [] } = metaOf(quest)
    if (quest.response === 'select' && new Set(selectOptions).size < selectOptions.length) {
      errors.add('DOUBLE_SELECT_ENTRY')
      wrong.set(quest, lang.t('You already entered this option!', 'checklist'))
    }
    const bounds = quest.response === 'number' && limitError(metaOf(quest))
    if (!bounds) continue
    errors.add('MIN_MAX_ERR')
    wrong.set(quest, bounds)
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
  const path = [apiBase, 'save', checklist.ID].filter(Boolean).join('/')
  const answer = await ajax(path).change<ChecklistSaveAnswer>(request)
  const saved = answer.checklist.quests
  const isWhole = saved.length === quests.length
  const successor = (quest: Quest, at: number) =>
    isWhole ? saved[at] : quest.ID && saved.find(savedQuest => sameId(savedQuest.formerQuestID, quest.ID))
  return {
    ...checklist,
    ID: answer.checklist.ID,
    quests: quests.map((quest, at) => {
      const { ID, checklistID, formerQuestID } = successor(quest, at) || quest
      return { ...quest, ID, checklistID, formerQuestID }
    }),
  }
}
