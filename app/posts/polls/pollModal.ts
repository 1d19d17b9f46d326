import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { PollRecord } from '@api/polls.ts'
import type { PostKind } from '@api/posts.ts'

export interface PollSubject {
  kind: PostKind
  ID: Id
  quorlID: Id
}

const PollModal = lazyComponent(() => import('./PollModal.vue'))

/** Asks the readers of a post something, or changes what they are asked. Closes once that is saved. */
export const pollModal = {
  open: (subject: PollSubject, former?: PollRecord): DialogHandle<void> => openDialog(PollModal, { subject, former }),
}
