import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { AnalyticsTool } from '@api/figures/statistics.ts'
import { figures } from '../openFigures.ts'

export interface EditAreaOptions {
  /** A new cluster without it. */
  areaID?: Id
  /** What can be analysed, with the names that the screen has for it. */
  tools: { key: AnalyticsTool; name: string }[]
}

/** Creates, changes and deletes clusters. The clusters of `figures` are the new ones when it has closed. */
export const editAreaModal = {
  open: (options: EditAreaOptions) =>
    openDialog(
      // What is hers decides what the form shows.
      async () => (await figures.ready(), import('./EditAreaModal.vue')),
      { options },
    ),
}
