import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { isFilled } from '@api/tasks/quests.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { newChecklist } from '../checklists/editing.ts'
import { timezoneOf } from '../occurrenceEntries.ts'
import { kindOf } from '../taskKinds.ts'
import { checklistIn, checklistOfDraft } from './checklistOfForm.ts'
import { fromEvent } from './formRequest.ts'
import { namesFor } from './names.ts'
import { needsChecklist, type TaskForm } from './taskForm.ts'

// Converts entries, drafts and templates to the values of the task form. The content of a draft or template is stored
// as a hidden entry. What that can't store is in its options.

/** Returns the type of an entry. For a draft or template, that is "TASK" instead of "TASK_TEMPLATE", for example. */
export const typeOfEntry = ({ type }: TaskEvent) => type.replace('_TEMPLATE', '')

function storedValues(event: TaskEvent, editMode?: EditMode): TaskForm {
  const { tree } = kindOf(typeOfEntry(event), event.quorlID)
  return fromEvent(event, namesFor(tree, event), editMode, timezoneOf(event.quorlID))
}

/** Returns the values of an entry that is edited. */
export const valuesOfEntry = (event: TaskEvent, editMode: EditMode): TaskForm => ({
  ...storedValues(event, editMode),
  escalationTime: 'keep',
})

/** Returns the values of a draft. `editedEntry` is the entry that the draft changes. */
export function valuesOfDraft(event: TaskEvent, options: TemplateOptions, editedEntry?: TaskEvent): TaskForm {
  const values = storedValues(event)
  const checklist = checklistOfDraft(values.checklist, editedEntry && checklistIn(editedEntry))
  return { ...values, ...options.tmFields, checklist }
}

/** Returns the values of a template. Its dates are calculated from now. */
export function valuesOfTemplate(event: TaskEvent, options: TemplateOptions): TaskForm {
  const values: TaskForm = { ...storedValues(event), ...options.tmFields }
  const { repeat, deadline = values.deadline } = firstDate(options as TemplateTiming)
  const type = typeOfEntry(event)
  const hasChecklist = options.createEmptyChecklist || needsChecklist(type)
  const emptyChecklist = hasChecklist ? newChecklist(type) : undefined
  return {
    ...values,
    deadline,
    repeat: { ...values.repeat, ...repeat },
    checklist: values.checklist ?? emptyChecklist,
  }
}

/** Returns the options to store with a draft. */
export const draftOptions = (form: TaskForm): TemplateOptions => ({
  tmFields: { public: form.public, taskType: form.taskType, escalationTime: form.escalationTime },
})

/** Returns the options to store with a template: also how to calculate its dates. */
export function templateOptions({ deadline, repeat, checklist, ...form }: TaskForm): TemplateOptions {
  const timing = deadline === null ? { deadlineOption: 'none' } : templateTiming(deadline, repeat)
  const createEmptyChecklist = checklist ? !checklist.quests.some(isFilled) : false
  return { tmFields: { public: form.public, taskType: form.taskType }, createEmptyChecklist, ...timing }
}
