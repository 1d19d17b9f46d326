/*
 * Saves the answers of a checklist as a file, either at once or by way of a dialog. An entry that
 * repeats opens the dialog; any other is requested directly with its own `taskID` and `dayID`.
 */
import { ajax } from '@/core/ajax.ts'
import { lazyComponent } from '@/core/lazy.ts'
import { saveExportFile } from '@/core/saveExportFile.ts'
import { openDialog } from '@/ui/dialogs.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { ChecklistExportRequest } from '@api/checklistStatistic.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { repeats } from '../repeatText.ts'

const ExportChecklistModalCtrl = lazyComponent(() => import('./ExportChecklistModalCtrl.vue'))

/**
 * Failures of the request or of saving are passed on, so the caller has to handle them.
 */
export async function exportChecklist({ title }: TaskEvent, request: ChecklistExportRequest) {
  await saveExportFile(await ajax('tmExport/checklist').post<unknown>(request), title)
}

/** The answers of an entry's checklist as a table. Only where there are several days is there anything to choose. */
export const exportChecklistModal = {
  async open(entry: TaskEvent) {
    // `void` discards the result of `openDialog`, so `open` doesn't wait for it.
    if (repeats(entry)) return void openDialog<void>(ExportChecklistModalCtrl, { entry })
    const { taskID, dayID } = entry
    const request: ChecklistExportRequest = { subject: { taskID, dayID }, duration: 'all' }
    await exportChecklist(entry, request).catch(errorHandler.errorMessage)
  },
}
