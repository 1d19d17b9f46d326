import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { ReportOffer } from './reportOffer.ts'

/** Asks what a file shall hold, and puts it on the device. */
export const reportModal = {
  /** The dialog need not know what can be chosen. */
  open: <Chosen extends object>(offer: ReportOffer<Chosen>) =>
    openDialog(() => import('./ReportModal.vue'), { offer: offer as ReportOffer }),
}
