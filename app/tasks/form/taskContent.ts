import { roomLocations, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { hasValue, sameId } from '@/core/text.ts'
import type { FormState } from '@/entries/form/entryFormKind.ts'
import type { FormOpening } from '@/entries/form/formOpening.ts'
import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TemplateOptions } from '@api/entries/templates.ts'
import { isFilled } from '@api/tasks/quests.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { newChecklist } from '../checklists/editing.ts'
import { timezoneOf } from '../occurrenceEntries.ts'
import { kindOf } from '../taskKinds.ts'
import { mayCreateIn } from '../taskOffers.ts'
import { checklistForOtherHotel, checklistIn, checklistOfDraft } from './checklistOfForm.ts'
import { rulesOf } from './formKinds.ts'
import { fromEvent, nodeAndText } from './formRequest.ts'
import { namesFor } from './names.ts'
import { needsChecklist, type TaskForm } from './taskForm.ts'
import { peopleOfTemplate, typePath } from './typeDefaults.ts'

type TaskState = FormState<TaskForm, TaskEvent>

// Converts entries, drafts and templates to the values of the task form. The content of a draft or template is stored
// as a hidden entry. What that can't store is in its options.

/**
 * Waits until the trees of locations and categories are loaded. Errors are ignored: the form also works without them.
 */
export const treesReady = (type: string, quorlID: Id) =>
  Promise.allSettled([kindOf(type, quorlID).tree?.ready?.(), roomLocations.ready()])

/** Returns the type of an entry. For a draft or template, that is "TASK" instead of "TASK_TEMPLATE", for example. */
export const typeOfEntry = ({ type }: TaskEvent) => type.replace('_TEMPLATE', '')

/** Returns the values of any stored entry, also of a hidden one. */
export function storedValues(event: TaskEvent, editMode?: EditMode): TaskForm {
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

/** Returns the values of a new entry that is made from a template, which may belong to another hotel. */
export function valuesOfNewTask(template: TaskEvent, options: TemplateOptions, { quorlID, form }: TaskState): TaskForm {
  const values = valuesOfTemplate(template, options)
  if (!sameId(template.quorlID, quorlID.value)) {
    return { ...values, checklist: values.checklist && checklistForOtherHotel(values.checklist) }
  }

  // If the template has no people, the entry gets those of its category. This is the template's category, unless the
  // user has already selected another one, which `fill()` keeps.
  form.fill({ category: values.category })
  const { tree } = kindOf(typeOfEntry(template), template.quorlID)
  const path = typePath(tree, template.quorlID, form.values.category[0]?.ID)
  return { ...values, ...peopleOfTemplate(values, path) }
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

/** Returns the items that a field shows for a location or category: the node with this ID, and the free text. */
function itemsOf(tree: CategoryTree | undefined, ID: Id | undefined, freeText?: string): TagInputItem[] {
  const node = ID ? tree?.getSearchInputValue(ID) : undefined
  return nodeAndText(node, freeText)
}

type RequestedItems = Partial<Pick<TaskForm, 'location' | 'category'>>

/** Returns the location and category that the URL or the previous page asks for, as far as the trees are loaded. */
export function requestedItems(opened: FormOpening, type: string, quorlID: Id): RequestedItems {
  const { tree } = kindOf(type, quorlID)
  const requested: RequestedItems = {}

  let location = itemsOf(roomLocations, opened.locationID, opened.locExtra)
  if (!location.length && opened.locName) location = [freeTag(opened.locName)]
  if (location.length) requested.location = location

  // If the hotel requires a category, the user has to select it.
  const hasDefault = tree === taskCategories && !hasValue(rulesOf(type, quorlID).categoryRequired)
  const defaultCategory = hasDefault ? taskCategories.getDefaultCategory(quorlID) : undefined
  const category = itemsOf(tree, opened.categoryID ?? defaultCategory, opened.catExtra)
  if (category.length) requested.category = category
  return requested
}

/** Fills a new entry with what the URL or the previous page asks for. */
export async function fillNewTask({ opened, quorlID, form }: TaskState, type: string): Promise<Partial<TaskForm>> {
  // Tell users before they fill in a form that the server would reject.
  if (!mayCreateIn(quorlID.value, type)) {
    form.refusal.value = lang.t('You don’t have permission to write this here.', 'tasks')
  }

  await treesReady(type, quorlID.value)
  const { category, location } = requestedItems(opened, type, quorlID.value)
  // The category isn't returned with the other values: a template may clear it.
  if (category) form.fill({ category })

  const values: Partial<TaskForm> = {}
  if (location) values.location = location
  if (opened.words) values.headline = opened.words
  if (opened.text) values.body = opened.text
  return form.fill(values)
}
