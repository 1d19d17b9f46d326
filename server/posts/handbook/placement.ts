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
  // Where nothing has to be approved any more, those come into force within a minute.
  if (pending?.approval === 'pending') return 'taken'
  return waits || isNew ? 'new' : 'small'
}
