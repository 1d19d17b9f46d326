import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isCheckpoint, isHeadline, metaOf, needsTag } from '@api/tasks/quests.ts'
import { hasTag, isTagOf, locationOf } from '../quests.ts'
import { isOpen, type ShownAnswer } from './shownAnswers.ts'

/** A checklist with its answers so far. */
export interface AnsweredChecklist extends Pick<Checklist, 'quests' | 'fixedOrder'> {
  isWalk: boolean
  answerOf: (quest: Quest) => ShownAnswer
}

/** Whether tags still have to be assigned to checkpoints: a scan proves nothing before that. */
export const getWalkSetupNeeded = (quests: Quest[]) => quests.some(quest => needsTag(quest) && !hasTag(quest))

/** Returns the current checkpoint of a walk: the one that was reached last. */
export function activeCheckpoint({ quests, fixedOrder, isWalk, answerOf }: AnsweredChecklist): Quest | undefined {
  if (fixedOrder || !isWalk) return undefined
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  let latest: Quest | undefined
  for (const quest of quests) {
    const isReached = isCheckpoint(quest) && !isOpen(answerOf(quest))
    if (isReached && (!latest || timeOf(quest) > timeOf(latest))) latest = quest
  }
  return latest
}

/** Returns the checkpoint to which an item belongs. */
export const checkpointAbove = (quests: Quest[], quest: Quest) =>
  quests.slice(0, quests.indexOf(quest)).findLast(isCheckpoint)

/** Returns the checklist items that can be answered now. In a fixed order or a walk, the others have to wait. */
export function getPossibleQuests(checklist: AnsweredChecklist): Set<Quest> {
  const { quests, fixedOrder, isWalk, answerOf } = checklist
  if (fixedOrder) {
    const isPreviousAnswered = (index: number) => {
      const previous = quests.slice(0, index).findLast(quest => !isHeadline(quest))
      return !previous || !isOpen(answerOf(previous))
    }
    return new Set(quests.filter((_, index) => isPreviousAnswered(index)))
  }
  if (!isWalk) return new Set(quests)

  const active = activeCheckpoint(checklist)
  /** Whether the user of a walk is at the checkpoint of this item. */
  function isWithinReach(quest: Quest): boolean {
    const checkpoint = checkpointAbove(quests, quest)
    if (isCheckpoint(quest) || !checkpoint || checkpoint === active) return true
    // A walk may pass a place twice. A user who returns there can answer what was left out the first time.
    const isSamePlace = !needsTag(checkpoint) || (active !== undefined && isTagOf(checkpoint, metaOf(active)))
    return isSamePlace && !isOpen(answerOf(checkpoint))
  }
  return new Set(quests.filter(isWithinReach))
}

/** Explains what has to be done before this item can be answered. */
export function orderMessage({ quests, fixedOrder }: AnsweredChecklist, quest: Quest): string {
  if (fixedOrder) return lang.t('Checkpoints must be completed in sequential order', 'tasks')
  const checkpoint = checkpointAbove(quests, quest)
  const location = checkpoint && needsTag(checkpoint) ? locationOf(checkpoint)[0] : undefined
  if (!location) return lang.t('The previous checkpoint must be completed', 'tasks')
  return lang.labelled(lang.t('The following checkpoint must be scanned:', 'tasks'), location.name)
}

/**
 * Returns the next item to answer: in a fixed order the first open one, else the next after the user's latest answer,
 * so that users who began in the middle aren't sent back to the top.
 */
export function getNextQuest(checklist: AnsweredChecklist, viewer: Id): Quest | undefined {
  const { quests, fixedOrder, answerOf } = checklist
  const possibleQuests = getPossibleQuests(checklist)
  const openQuests = quests.filter(quest => !isHeadline(quest) && isOpen(answerOf(quest)) && possibleQuests.has(quest))
  if (fixedOrder) return openQuests[0]

  const lastAnswered = lastAnsweredQuest(checklist, viewer)
  const lastIndex = lastAnswered ? quests.indexOf(lastAnswered) : -1
  return openQuests.find(quest => quests.indexOf(quest) > lastIndex) ?? openQuests[0]
}

/** Returns the item that the user answered last. Of several with the same time, that is the lowest. */
function lastAnsweredQuest({ quests, answerOf }: AnsweredChecklist, userID: Id): Quest | undefined {
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  const answeredQuests = quests.filter(quest => {
    const answer = answerOf(quest)
    return !isOpen(answer) && sameId(answer.activeUserID, userID)
  })
  const latestTime = Math.max(0, ...answeredQuests.map(timeOf))
  return answeredQuests.findLast(quest => timeOf(quest) === latestTime)
}

/** Returns the next checkpoint to scan if the order is fixed. */
export function getNextCheckpoint({ quests, fixedOrder, answerOf }: AnsweredChecklist): Quest | undefined {
  if (!fixedOrder || getWalkSetupNeeded(quests)) return undefined
  return quests.find(quest => needsTag(quest) && isOpen(answerOf(quest)))
}
