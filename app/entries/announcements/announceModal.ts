import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { AnnouncementRecord } from '@api/announcements.ts'
import type { Announceable } from './announcements.ts'

const AnnounceModal = lazyComponent(() => import('./AnnounceModal.vue'))

/** Puts an entry on the home page, changes how it stands there, or takes it away. */
export const announceModal = {
  open: (entry: Announceable, former?: AnnouncementRecord, isActive = false): DialogHandle<void> =>
    openDialog(AnnounceModal, { entry, former, isActive }),
}
