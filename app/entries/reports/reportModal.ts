import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { ReportOffer } from './reportOffer.ts'

/** Opens a dialog that asks for the options of a report, and downloads it. */
export const reportModal = {
  /** The cast is safe: the dialog passes the chosen values back without using them. */
  open: <Chosen extends object>(offer: ReportOffer<Chosen>) =>
    openDialog(() => import('./ReportModal.vue'), { offer: offer as ReportOffer }),
}
