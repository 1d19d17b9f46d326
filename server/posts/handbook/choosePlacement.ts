import type { VersionRow } from './rows.ts'

export interface Situation {
  /** Whether the text belongs to a template or draft, which has no versions. */
  isTemplate: boolean
  /** Whether the text needs approvals besides that of its author. */
  needsApproval: boolean
  /** Whether the version gets a new number, such as 2.0, even if it needs no approval. */
  getsNewNumber: boolean
  /** The version that is pending or was declined. `isContinued` means that the form started with its text. */
  pending?: Pick<VersionRow, 'approval'> & { isContinued: boolean; isOwn: boolean }
}

/**
 * Returns where to store the text of an article. Besides its published version, an article can have one that is pending
 * or was declined. Approved versions and those of others are never overwritten. The first case that applies wins:
 *
 *   1. content of a template or draft                    same     overwritten: it has no versions
 *   2. the author edits their pending/declined version   pending  overwritten, and needs all approvals again
 *   3. an approver edits the pending version of another  new      replaces it; the author's text stays as declined
 *   4. another user's changes are pending                taken    rejected until they are approved or declined
 *   5. needs approval, or a new number was selected      new      version 2.0 after 1.0
 *   6. small change                                      small    version 1.1 after 1.0
 *
 * A declined version is only continued by its author, and only until a newer one is published. All others continue with
 * the published version (cases 5 and 6), even the approver who has declined it.
 *
 * `saveText` publishes the result at once if it needs no approvals besides that of its author. Otherwise it is pending
 * until it has enough (`approve`).
 *
 * Example: two approvals are needed. Dora edits the published article (5), then corrects a word (2). Ben, an approver,
 * corrects another one (3), which counts as his approval. Until a second approver agrees, Dora can't save changes (4).
 */
export function choosePlacement({
  isTemplate,
  needsApproval,
  getsNewNumber,
  pending,
}: Situation): 'same' | 'pending' | 'new' | 'small' | 'taken' {
  if (isTemplate) return 'same'
  if (pending?.isContinued) return pending.isOwn ? 'pending' : 'new'
  // This applies even if no approval is needed any more: the pending changes are then published within a minute.
  if (pending?.approval === 'pending') return 'taken'
  return needsApproval || getsNewNumber ? 'new' : 'small'
}
