import type { ScannedTag } from '@/device/tags.ts'
import { smartTagCode } from '@/core/house/smartTags.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { isCheckpoint, isHeadline, needsTag } from '@api/tasks/quests.ts'
import { typedCode } from '@api/operations/tags.ts'
import { activeCheckpoint, type Round } from './answers/questOrder.ts'
import { isOpen } from './answers/shownAnswers.ts'
import { isTagOf } from './quests.ts'

/** Parses the URL of a tag, or a typed code. Returns undefined for any other text. */
export function parseTagCode(text: string): ScannedTag | undefined {
  const code = smartTagCode(text)
  if (code) return { smartTagID: code }
  const typed = typedCode(text) ?? (/^[^\s:]+$/.test(text) ? text : undefined)
  return typed ? { smartTagID: typed } : undefined
}

/**
 * Returns the checkpoint to which a scanned tag belongs; "wrong" if there is none; undefined if a fixed order requires
 * something else first.
 */
export function checkpointFor(tag: ScannedTag, round: Round): Quest | 'wrong' | undefined {
  const { quests, fixedOrder, answerOf } = round
  if (!fixedOrder) {
    const here = quests.filter(quest => isCheckpoint(quest) && isTagOf(quest, tag))
    // A round may pass a place twice. Another scan at the current checkpoint doesn't count.
    const active = here.find(quest => quest === activeCheckpoint(round))
    return active ?? here.find(quest => isOpen(answerOf(quest))) ?? here[0] ?? 'wrong'
  }
  const next = quests.find(quest => !isHeadline(quest) && isOpen(answerOf(quest)))
  if (!next || !needsTag(next)) return undefined
  return isTagOf(next, tag) ? next : 'wrong'
}
