import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { PrintedKind, PrintedPart } from './pdfKinds.ts'

const PdfOptionsModal = lazyComponent(() => import('./PdfOptionsModal.vue'))

/** What is to be printed. */
export interface PrintJob {
  kind: PrintedKind
  /** Whose usual options it begins with; the app's own hotel without it. */
  quorlID?: Id
  /** Who makes the file, and what it is told besides the options. */
  path: string
  body?: object
  /** Parts that this one hasn't. */
  lacks?: PrintedPart[]
}

/** Asks how something is printed, and saves it as a PDF. */
export const pdfModal = {
  open: (job: PrintJob) => openDialog<void>(PdfOptionsModal, { job }),
}
