import type { ScannedTag } from '@/device/tags.ts'
import { smartTagCode } from '@/core/house/smartTags.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { isCheckpoint, isHeadline, needsTag } from '@api/tasks/quests.ts'
import { typedCode } from '@api/operations/tags.ts'
import { activeCheckpoint, type Round } from './answers/questOrder.ts'
import { isOpen } from './answers/shownAnswers.ts'
import { isTagOf } from './quests.ts'

/** The tag that a text stands for: its address, or the code alone as one types it. Nothing when it is something else. */
export function tagOfCode(text: string): ScannedTag | undefined {
  const code = smartTagCode(text)
  if (code) return { smartTagID: code }
  const typed = typedCode(text) ?? (/^[^\s:]+$/.test(text) ? text : undefined)
  return typed ? { smartTagID: typed } : undefined
}

/**
 * The checkpoint that a scanned tag proves; "wrong" when it hangs somewhere else, nothing when on a fixed way something
 * has to be done first.
 */
export function checkpointFor(tag: ScannedTag, round: Round): Quest | 'wrong' | undefined {
  const { quests, fixedOrder, answerOf } = round
  if (!fixedOrder) {
    const here = quests.filter(quest => isCheckpoint(quest) && isTagOf(quest, tag))
    // A round may come by again. Whoever still stands there has only held the phone to the tag twice.
    const active = here.find(quest => quest === activeCheckpoint(round))
    return active ?? here.find(quest => isOpen(answerOf(quest))) ?? here[0] ?? 'wrong'
  }
  const next = quests.find(quest => !isHeadline(quest) && isOpen(answerOf(quest)))
  if (!next || !needsTag(next)) return undefined
  return isTagOf(next, tag) ? next : 'wrong'
}
