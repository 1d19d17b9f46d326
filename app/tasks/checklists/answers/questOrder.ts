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
  const reached = quests.filter(quest => isCheckpoint(quest) && !isOpen(answerOf(quest)))
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  return reached.reduce<Quest | undefined>(
    (latest, quest) => (latest && timeOf(latest) >= timeOf(quest) ? latest : quest),
    undefined,
  )
}

const checkpointAbove = (quests: Quest[], quest: Quest) => quests.slice(0, quests.indexOf(quest)).findLast(isCheckpoint)

/** Returns the checklist items that can be answered now. In a fixed order or a walk, the others have to wait. */
export function getPossibleQuests(checklist: AnsweredChecklist): Set<Quest> {
  const { quests, fixedOrder, isWalk, answerOf } = checklist
  if (fixedOrder) {
    const previous = (at: number) => quests.slice(0, at).findLast(quest => !isHeadline(quest))
    return new Set(quests.filter((_, at) => !previous(at) || !isOpen(answerOf(previous(at)!))))
  }
  if (!isWalk) return new Set(quests)
  const active = activeCheckpoint(checklist)
  return new Set(
    quests.filter(quest => {
      const above = checkpointAbove(quests, quest)
      if (isCheckpoint(quest) || !above || above === active) return true
      // A user who returns to a checkpoint can answer what was left out there.
      const isHere = !needsTag(above) || (active && isTagOf(above, metaOf(active)))
      return isHere && !isOpen(answerOf(above))
    }),
  )
}

/** Explains what has to be done before this item can be answered. */
export function orderMessage({ quests, fixedOrder }: AnsweredChecklist, quest: Quest): string {
  if (fixedOrder) return lang.t('Checkpoints must be completed in sequential order', 'tasks')
  const above = checkpointAbove(quests, quest)
  const [place] = above && needsTag(above) ? locationOf(above) : []
  if (!place) return lang.t('The previous checkpoint must be completed', 'tasks')
  return lang.labelled(lang.t('The following checkpoint must be scanned:', 'tasks'), place.name)
}

/**
 * Returns the next item to answer: in a fixed order the first open one, else the next after the user's latest answer,
 * so that users who began in the middle aren't sent back to the top.
 */
export function getNextQuest(checklist: AnsweredChecklist, viewer: Id): Quest | undefined {
  const { quests, fixedOrder, answerOf } = checklist
  const possible = getPossibleQuests(checklist)
  const open = quests.filter(quest => !isHeadline(quest) && isOpen(answerOf(quest)) && possible.has(quest))
  if (fixedOrder) return open[0]
  const ownAnswered = quests.filter(quest => !isOpen(answerOf(quest)) && sameId(answerOf(quest).activeUserID, viewer))
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  const last = ownAnswered.reduce((latest, quest) => Math.max(latest, timeOf(quest)), 0)
  const from = quests.findLastIndex(quest => ownAnswered.includes(quest) && timeOf(quest) === last)
  return open.find(quest => quests.indexOf(quest) > from) ?? open[0]
}

/** Returns the next checkpoint to scan if the order is fixed. */
export function getNextCheckpoint({ quests, fixedOrder, answerOf }: AnsweredChecklist): Quest | undefined {
  if (!fixedOrder || getWalkSetupNeeded(quests)) return undefined
  return quests.find(quest => needsTag(quest) && isOpen(answerOf(quest)))
}
