import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'
import { analyticsAccess } from '../analyticsAccess.ts'

export const editAreaModal = {
  /** Opens the dialog that creates, edits or deletes a cluster. Call `analyticsAccess.refresh()` afterwards. */
  open: (areaID?: Id) =>
    openDialog(
      // Load the user's access first, since the fields of the form depend on it.
      async () => (await analyticsAccess.ready(), import('./EditClusterModal.vue')),
      { areaID },
    ),
}
