import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { KeptFile } from './keptFiles.ts'

export interface Reason {
  comment: string
  files: KeptFile[]
}

interface Question {
  headline: string
  /** The item that it is about. */
  text: string
  label: string
  comment: string
  required?: boolean
}

const ReasonModal = lazyComponent(() => import('./ReasonModal.vue'))

/** Asks for words and photos: what the problem is, why something isn't needed, or what else there is to say. */
export const reasonModal = { open: (question: Question) => openDialog<Reason>(ReasonModal, { ...question }) }
