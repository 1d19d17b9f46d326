import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { ReportOffer } from './reportOffer.ts'

const ReportModal = lazyComponent(() => import('./ReportModal.vue'))

/** Asks what a file shall hold, and puts it on the device. */
export const reportModal = {
  open: <Chosen extends object>(offer: ReportOffer<Chosen>) => openDialog<void>(ReportModal, { offer }),
}
