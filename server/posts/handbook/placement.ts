import type { VersionRow } from './rows.ts'

export interface Situation {
  /** Holds a template or draft: there is nothing to keep. */
  isTemplate: boolean
  /** The text needs more approvals than its author's own. */
  waits: boolean
  /** The change is worth a number of its own. */
  isNew: boolean
  /** What waits already, and whether the author sees it: then her form began with it. */
  pending?: Pick<VersionRow, 'approval'> & { isSeen: boolean; isOwn: boolean }
}

/**
 * Where a saved text goes. What was approved is never written over, nor what somebody else wrote; "taken" is for the
 * colleague whose changes would get in the way of others that wait.
 */
export function placeOfText({
  isTemplate,
  waits,
  isNew,
  pending,
}: Situation): 'same' | 'pending' | 'new' | 'small' | 'taken' {
  if (isTemplate) return 'same'
  if (pending?.isSeen) return pending.isOwn ? 'pending' : 'new'
  if (!waits) return isNew ? 'new' : 'small'
  return pending?.approval === 'pending' ? 'taken' : 'new'
}
