import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Answer, Id } from '@api/common.ts'
import type { HousekeepingLabel } from '@api/works/labels.ts'

const LabelsModal = lazyComponent(() => import('./LabelsModal.vue'))

export interface LabelChoice {
  labels: HousekeepingLabel[]
  on: Id[]
  save(chosen: Id[]): Promise<Answer>
}

/** Lets a manager choose which of these labels a room has. Closes once that is kept. */
export const labelsModal = { open: (choice: LabelChoice) => openDialog<void>(LabelsModal, { choice }) }
