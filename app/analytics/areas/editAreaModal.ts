import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'
import { figures } from '../openFigures.ts'

export const editAreaModal = {
  /** Changes or deletes a cluster, or makes a new one. Whoever opens it refreshes `figures` then. */
  open: (areaID?: Id) =>
    openDialog(
      // What is hers decides what the form shows.
      async () => (await figures.ready(), import('./EditAreaModal.vue')),
      { areaID },
    ),
}
