import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ReactionPool, ReactionType } from '@api/comments.ts'
import type { Id } from '@api/common.ts'
import type { ReactionsApi } from './reactions.ts'

export interface ReactionSummary {
  reactionsApi: ReactionsApi
  types: ReactionType[]
  pool: ReactionPool
  /** The kind that is shown first; all without it. */
  activeType?: Id
}

const ReactionSummaryModal = lazyComponent(() => import('./ReactionSummaryModal.vue'))

/** Who reacted how. */
export const reactionSummaryModal = {
  open: (summary: ReactionSummary): DialogHandle<never> => openDialog(ReactionSummaryModal, { summary }),
}
