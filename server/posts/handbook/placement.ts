import type { VersionRow } from './rows.ts'

export interface Situation {
  /** The content of a template or draft, which has no versions. */
  isTemplate: boolean
  /** The text needs approvals besides that of its author. */
  needsApproval: boolean
  /** The author wants a new version number for this change. */
  isNew: boolean
  /** The version that is pending or was declined. If the author sees it, the form started with it. */
  pending?: Pick<VersionRow, 'approval'> & { isSeen: boolean; isOwn: boolean }
}

/**
 * Returns where to store a text. Approved versions and those of others are never overwritten. `small` is a small change
 * within the published version. `taken` means that the text is rejected, since changes of somebody else are pending.
 */
export function versionFor({
  isTemplate,
  needsApproval,
  isNew,
  pending,
}: Situation): 'same' | 'pending' | 'new' | 'small' | 'taken' {
  if (isTemplate) return 'same'
  if (pending?.isSeen) return pending.isOwn ? 'pending' : 'new'
  // Also if no approval is needed any more: then the pending changes are published within a minute.
  if (pending?.approval === 'pending') return 'taken'
  return needsApproval || isNew ? 'new' : 'small'
}
