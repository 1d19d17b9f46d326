import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { isCheckpoint, isHeadline, metaOf, needsTag } from '@api/tasks/quests.ts'
import { hasTag, isTagOf, locationOf } from '../quests.ts'
import { isOpen, type ShownAnswer } from './shownAnswers.ts'

/** A checklist on the way through it. */
export interface Round extends Pick<Checklist, 'quests' | 'fixedOrder'> {
  isWalk: boolean
  answerOf: (quest: Quest) => ShownAnswer
}

/** Tags can't prove anything before somebody has told which one hangs where. */
export const getWalkSetupNeeded = (quests: Quest[]) => quests.some(quest => needsTag(quest) && !hasTag(quest))

/** The checkpoint where somebody on a walk is now: the one that she reached last. */
export function activeCheckpoint({ quests, fixedOrder, isWalk, answerOf }: Round): Quest | undefined {
  if (fixedOrder || !isWalk) return undefined
  const reached = quests.filter(quest => isCheckpoint(quest) && !isOpen(answerOf(quest)))
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  return reached.reduce<Quest | undefined>(
    (latest, quest) => (latest && timeOf(latest) >= timeOf(quest) ? latest : quest),
    undefined,
  )
}

const checkpointAbove = (quests: Quest[], quest: Quest) => quests.slice(0, quests.indexOf(quest)).findLast(isCheckpoint)

/** Which items may be answered now. */
export function getPossibleQuests(round: Round): Set<Quest> {
  const { quests, fixedOrder, isWalk, answerOf } = round
  if (fixedOrder) {
    const previous = (at: number) => quests.slice(0, at).findLast(quest => !isHeadline(quest))
    return new Set(quests.filter((_, at) => !previous(at) || !isOpen(answerOf(previous(at)!))))
  }
  if (!isWalk) return new Set(quests)
  const active = activeCheckpoint(round)
  return new Set(
    quests.filter(quest => {
      const above = checkpointAbove(quests, quest)
      if (isCheckpoint(quest) || !above || above === active) return true
      // Whoever comes by again can make up for what she left out there.
      const isHere = !needsTag(above) || (active && isTagOf(above, metaOf(active)))
      return isHere && !isOpen(answerOf(above))
    }),
  )
}

/** What has to be done before an item that isn't possible yet. */
export function orderMessage({ quests, fixedOrder }: Round, quest: Quest): string {
  if (fixedOrder) return lang.t('Checkpoints must be completed in sequential order', 'tasks')
  const above = checkpointAbove(quests, quest)
  const [place] = above && needsTag(above) ? locationOf(above) : []
  if (!place) return lang.t('The previous checkpoint must be completed', 'tasks')
  return lang.labelled(lang.t('The following checkpoint must be scanned:', 'tasks'), place.name)
}

/**
 * Where to go on: in a fixed order with the first open item, else behind the one that this person answered last, so
 * that nobody who began in the middle is sent back to the top.
 */
export function getNextQuest(round: Round, viewer: Id): Quest | undefined {
  const { quests, fixedOrder, answerOf } = round
  const possible = getPossibleQuests(round)
  const open = quests.filter(quest => !isHeadline(quest) && isOpen(answerOf(quest)) && possible.has(quest))
  if (fixedOrder) return open[0]
  const own = quests.filter(quest => !isOpen(answerOf(quest)) && sameId(answerOf(quest).activeUserID, viewer))
  const timeOf = (quest: Quest) => answerOf(quest).createTime ?? 0
  const last = own.reduce((latest, quest) => Math.max(latest, timeOf(quest)), 0)
  const from = quests.findLastIndex(quest => own.includes(quest) && timeOf(quest) === last)
  return open.find(quest => quests.indexOf(quest) > from) ?? open[0]
}

/** The next checkpoint that wants to be scanned on a way that is fixed. */
export function getNextCheckpoint({ quests, fixedOrder, answerOf }: Round): Quest | undefined {
  if (!fixedOrder || getWalkSetupNeeded(quests)) return undefined
  return quests.find(quest => needsTag(quest) && isOpen(answerOf(quest)))
}
