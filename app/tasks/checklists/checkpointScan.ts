import type { ScannedTag } from '@/device/tags.ts'
import { smartTagCode } from '@/core/org/smartTags.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { isCheckpoint, isHeadline, needsTag } from '@api/tasks/quests.ts'
import { readTagCode } from '@api/operations/tags.ts'
import { activeCheckpoint, checkpointAbove, type AnsweredChecklist } from './answers/questOrder.ts'
import { isOpen } from './answers/shownAnswers.ts'
import { isTagOf } from './quests.ts'

/** Parses the URL of a tag, or a typed code. Returns undefined for any other text. */
export function parseTagCode(text: string): ScannedTag | undefined {
  const code = smartTagCode(text)
  if (code) return { smartTagID: code }
  const typed = readTagCode(text) ?? (/^[^\s:]+$/.test(text) ? text : undefined)
  return typed ? { smartTagID: typed } : undefined
}

/**
 * Returns the checkpoint to which a scanned tag belongs. "wrong" if there is none, or if another one comes first in a
 * fixed order; "early" if an item without a tag comes first. Undefined if all are done, or if the user has reached this
 * checkpoint already, and scans its tag again.
 */
export function checkpointFor(tag: ScannedTag, checklist: AnsweredChecklist): Quest | 'wrong' | 'early' | undefined {
  const { quests, fixedOrder, answerOf } = checklist
  if (fixedOrder) {
    const next = quests.find(quest => !isHeadline(quest) && isOpen(answerOf(quest)))
    if (!next) return undefined
    if (needsTag(next)) return isTagOf(next, tag) ? next : 'wrong'
    const current = checkpointAbove(quests, next)
    return current && isTagOf(current, tag) ? undefined : 'early'
  }

  // A walk may pass a place twice, so two checkpoints can have the same tag.
  const checkpointsHere = quests.filter(quest => isCheckpoint(quest) && isTagOf(quest, tag))
  // Scanning the tag twice on the spot must not reach the second checkpoint, too.
  const active = activeCheckpoint(checklist)
  if (active && checkpointsHere.includes(active)) return active
  return checkpointsHere.find(quest => isOpen(answerOf(quest))) ?? checkpointsHere[0] ?? 'wrong'
}
