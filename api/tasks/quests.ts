import type { Checklist, ChecklistMode, Quest, QuestMeta, QuestRespondRequest, QuestResponse } from './checklists.ts'
import { hasValue } from '../common.ts'
import { parseStoredNumber } from '../numbers.ts'
import type { FinishType } from './taskStates.ts'

/** Who answers a checklist depends on which recipients have to complete the task. */
export const checklistModes: Record<FinishType, ChecklistMode> = { one: 'alone', all: 'each', coop: 'cooperative' }

export const metaOf = ({ meta }: Pick<Quest, 'meta'>): QuestMeta => (Array.isArray(meta) ? {} : (meta ?? {}))

export const isHeadline = ({ questType }: Quest) => questType === 'headline'
export const isCheckpoint = ({ questType }: Quest) => questType === 'checkpoint'

/** Whether the text is empty. Rich text editors leave paragraphs and line breaks behind. */
export const isBlank = ({ quest = '' }: Quest) => !quest.replace(/<\/?(p|br)\b[^>]*>|&nbsp;|\s/gi, '')

/** Whether an item has any content. Empty items aren't stored. */
export function isFilled(quest: Quest): boolean {
  const { location, locExtra } = metaOf(quest)
  return !isBlank(quest) || quest.questType === 'measurement' || [location, locExtra].flat().some(hasValue)
}

/** Whether a checkpoint must be confirmed with its NFC tag, and not with a code. */
export const needsNfc = (quest: Quest) => isCheckpoint(quest) && hasValue(metaOf(quest).nfcRequired)

/** Whether a checkpoint must be confirmed by scanning its tag. */
export const needsTag = (quest: Quest) =>
  needsNfc(quest) || (isCheckpoint(quest) && hasValue(metaOf(quest).tagRequired))

/**
 * Returns the items that the button of a subheading marks as done: all up to the next subheading that only need a tap.
 */
export function questsBelow<AnyQuest extends Quest>(quests: AnyQuest[], headline: AnyQuest): AnyQuest[] {
  const following = quests.slice(quests.indexOf(headline) + 1)
  const nextHeadline = following.findIndex(isHeadline)
  const section = nextHeadline < 0 ? following : following.slice(0, nextHeadline)
  return section.filter(quest => ['none', 'optional'].includes(quest.response) && !needsTag(quest))
}

/**
 * Returns what is missing in an answer, as an error key or a text of the section "checklist". Undefined if the answer
 * is complete.
 */
export function findAnswerError(
  quest: Quest,
  { state, response, comment }: Pick<QuestResponse, 'state' | 'response' | 'comment'>,
): string | undefined {
  if (state === 'done') return findValueError(quest, response)

  const hasReason = Boolean(response || comment)
  if (hasReason) return undefined
  if (state === 'skipped' && quest.questType !== 'status') return 'NEED_REASON_FOR_SKIP'
  const needsDescription = quest.questType === 'quest' || quest.response === 'required'
  if (state === 'problem' && needsDescription) return 'PLEASE_ENTER_PROBLEM'
  return undefined
}

/** Returns what is wrong with the text, option or number of an item that is done. */
function findValueError(quest: Quest, value: QuestResponse['response']): string | undefined {
  if (quest.response === 'none') return value ? 'NO_RESPONSE_ALLOWED' : undefined
  if (quest.response === 'optional') return undefined
  if (!value) return 'RESPONSE_REQUIRED'
  const { selectOptions = [], numberMin, numberMax } = metaOf(quest)
  if (quest.response === 'select' && !selectOptions.includes(String(value))) return 'RESPONSE_REQUIRED'
  if (quest.response !== 'number') return undefined

  const number = parseStoredNumber(value)
  if (number === undefined || Number.isNaN(number)) return 'RESPONSE_REQUIRED'
  if (number > (parseStoredNumber(numberMax) ?? Infinity)) return 'The number is too big!'
  if (number < (parseStoredNumber(numberMin) ?? -Infinity)) return 'The number is too small!'
  return undefined
}

/**
 * Whether an answer changes the note. If not, the server keeps the stored note, which a colleague may have changed
 * meanwhile.
 */
export const changesNote = ({ comment, formerResponse }: Pick<QuestRespondRequest, 'comment' | 'formerResponse'>) =>
  (comment ?? '') !== (formerResponse?.comment ?? '')

/** Returns the number of seconds after which an answer can't be changed any more, or undefined if there is no limit. */
export const answerTimeLimit = ({ flags }: Pick<Checklist, 'flags'>, ofQuorl: unknown): number | undefined =>
  flags?.includes('haccpTimeLimit') ? Number(ofQuorl) || 300 : undefined
