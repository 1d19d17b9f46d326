import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'
import { analyticsAccess } from '../analyticsAccess.ts'

export const editAreaModal = {
  /** Creates, edits or deletes a cluster. Call `analyticsAccess.refresh()` afterwards. */
  open: (areaID?: Id) =>
    openDialog(
      // The fields of the form depend on the user's access.
      async () => (await analyticsAccess.ready(), import('./EditAreaModal.vue')),
      { areaID },
    ),
}
