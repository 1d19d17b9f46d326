import type { Checklist, ChecklistMode, Quest, QuestMeta, QuestRespondRequest, QuestResponse } from './checklists.ts'
import { hasValue } from '../common.ts'
import { storedNumber } from '../numbers.ts'
import type { FinishType } from './taskStates.ts'

/** Who answers follows from who has to do the entry. */
export const checklistModes: Record<FinishType, ChecklistMode> = { one: 'alone', all: 'each', coop: 'cooperative' }

export const metaOf = ({ meta }: Pick<Quest, 'meta'>): QuestMeta => (Array.isArray(meta) ? {} : (meta ?? {}))

export const isHeadline = ({ questType }: Quest) => questType === 'headline'
export const isCheckpoint = ({ questType }: Quest) => questType === 'checkpoint'

/** Editors leave paragraphs and line breaks behind. */
export const isBlank = ({ quest = '' }: Quest) => !quest.replace(/<\/?(p|br)\b[^>]*>|&nbsp;|\s/gi, '')

/** Whether an item asks for anything. Others aren't kept. */
export function isFilled(quest: Quest): boolean {
  const { location, locExtra } = metaOf(quest)
  return !isBlank(quest) || quest.questType === 'measurement' || [location, locExtra].flat().some(hasValue)
}

/** A checkpoint that only its NFC tag proves, not a code. */
export const needsNfc = (quest: Quest) => isCheckpoint(quest) && hasValue(metaOf(quest).nfcRequired)

/** A checkpoint that is reached by scanning what hangs there, and by nothing else. */
export const needsTag = (quest: Quest) =>
  needsNfc(quest) || (isCheckpoint(quest) && hasValue(metaOf(quest).tagRequired))

/** What the button of a subheading answers: all up to the next one that are done by a tap. */
export function questsBelow<One extends Quest>(quests: One[], headline: One): One[] {
  const below = quests.slice(quests.indexOf(headline) + 1)
  const end = below.findIndex(isHeadline)
  return below
    .slice(0, end < 0 ? undefined : end)
    .filter(quest => ['none', 'optional'].includes(quest.response) && !needsTag(quest))
}

/** What an answer lacks, as a key or a text of section "checklist"; nothing when it is complete. */
export function complaintAbout(
  quest: Quest,
  { state, response, comment }: Pick<QuestResponse, 'state' | 'response' | 'comment'>,
): string | undefined {
  const hasReason = Boolean(response || comment)
  if (state === 'skipped' && !hasReason && quest.questType !== 'status') return 'NEED_REASON_FOR_SKIP'
  if (state === 'problem' && !hasReason && (quest.questType === 'quest' || quest.response === 'required')) {
    return 'PLEASE_ENTER_PROBLEM'
  }
  if (state !== 'done') return undefined
  if (quest.response === 'none') return response ? 'NO_RESPONSE_ALLOWED' : undefined
  if (quest.response === 'optional') return undefined
  const { selectOptions = [], numberMin, numberMax } = metaOf(quest)
  const isChosen = quest.response !== 'select' || selectOptions.includes(String(response))
  if (!response || !isChosen) return 'RESPONSE_REQUIRED'
  if (quest.response !== 'number') return undefined
  const number = storedNumber(response)
  if (number === undefined || Number.isNaN(number)) return 'RESPONSE_REQUIRED'
  if (number > (storedNumber(numberMax) ?? Infinity)) return 'The number is too big!'
  if (number < (storedNumber(numberMin) ?? -Infinity)) return 'The number is too small!'
  return undefined
}

/** Whether an answer changes the note. Else that stays as it is by now, perhaps a colleague's that its author hasn't seen. */
export const changesNote = ({ comment, formerResponse }: Pick<QuestRespondRequest, 'comment' | 'formerResponse'>) =>
  (comment ?? '') !== (formerResponse?.comment ?? '')

/** Seconds after which answers stay as they are, by what the quorl has set; nothing where they don't. */
export const answerTimeLimit = ({ flags }: Pick<Checklist, 'flags'>, ofQuorl: unknown): number | undefined =>
  flags?.includes('haccpTimeLimit') ? Number(ofQuorl) || 300 : undefined
