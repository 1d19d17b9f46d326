import { checklistModes } from '@api/tasks/quests.ts'
import type { Ref } from 'vue'
import { occurrenceOf, timezoneOf } from '../occurrenceEntries.ts'
import { kindOf } from '../taskKinds.ts'
import { checklistIn, checklistSaver, rebaseChecklist } from './checklistOfForm.ts'
import { extrasToRequest, type DataType } from './extraFields.ts'
import { toRequest } from './formRequest.ts'
import type { TaskFormKind } from './taskForm.ts'

/** Functions that save the form of a task, also as a draft or template. */
export function taskRequests(type: Readonly<Ref<string>>, dataType: Readonly<Ref<DataType>>) {
  const saveChecklist = checklistSaver()
  return {
    /** Saves the checklist. It is stored as a file of the entry, so it comes first. */
    prepare({ form: { values }, files, entry, quorlID }, { changed, role }) {
      // If the files are copies, the checklist stored with `entry` belongs to another entry.
      const storedEntry = files.areCopies.value ? undefined : entry.value
      const storedChecklist = storedEntry && checklistIn(storedEntry)
      const occurrence = changed ? occurrenceOf(changed) : undefined
      return saveChecklist(files.uploadApi.value, rebaseChecklist(values.checklist, storedChecklist), {
        subject: { ...occurrence, quorlID: quorlID.value, type: type.value },
        mode: checklistModes[values.taskType ?? 'one'],
        stored: storedChecklist,
        isDraft: role === 'draft',
        transferResponses: values.keepsAnswers,
      })
    },
    request(values, saving, { entry }) {
      const { quorlID } = saving
      const { tool } = kindOf(type.value, quorlID)
      const body = toRequest(values, {
        ...saving,
        ...extrasToRequest(values, type.value, quorlID, dataType.value),
        type: type.value,
        timezone: timezoneOf(quorlID),
        before: entry.value,
      })
      return { path: tool ? `${tool.baseCtrl}/edit` : 'tasks2/edit', body }
    },
  } satisfies Partial<TaskFormKind>
}
