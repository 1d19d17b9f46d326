import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { figures } from '../openFigures.ts'

export const editAreaModal = {
  /** Changes or deletes a cluster, or makes a new one. When it closes, `figures` knows what has become of it. */
  open: (areaID?: Id) =>
    openDialog(
      // What is hers decides what the form shows.
      async () => (await figures.ready(), import('./EditAreaModal.vue')),
      { areaID },
    ),
}
